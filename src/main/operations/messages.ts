/*
 * Passes message, notification, scheduled-task and skill requests on to the gateway or the
 * scheduled-task tool, and shapes what comes back into answers. Message and skill operations
 * obtain the gateway through requireGateway, while the notification ones and the prompt
 * invalidation use optional access and carry on without one. No state is kept here between calls.
 */
import { getGatewayInstance, requireGateway } from '#main/base/gateway-slot.ts'
import { createScheduledTaskTool } from '#main/scheduled-tasks/scheduled-task-tool.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { generateExecutionId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { Result } from '#types/operations/operation.ts'
import type { Group } from './group.ts'

const logger = createLogger('IPC')

export const messageOperations = {
  'message:send': async (input, { messageSource }) => {
    const { content = '', sessionId, displayContent, isSupplementary, userMessageId, attachmentPaths } = input
    // The main tab is filled in for the log text only: the gateway gets sessionId as it came,
    // possibly undefined. The log takes no more than the first 50 characters of the message.
    logger.info(`发送消息到 ${sessionId || MAIN_TAB_ID}: ${content.slice(0, 50)}`)
    // The source is taken from the context of the call, so the input has no say in it.
    const options = { displayContent, isSupplementary, userMessageId, attachmentPaths, source: messageSource }
    const gateway = requireGateway()
    await gateway.handleSendMessage(content, sessionId, options)
    return { success: true }
  },
  'message:stop': async ({ sessionId }) => {
    await requireGateway().handleStopGeneration(sessionId)
    return { success: true }
  },
  'message:delete-round': async ({ sessionId, roundN = Number.NaN }) => {
    // A missing roundN becomes NaN, which equals no number, rather than a round such as 0 that
    // might exist.
    const deletedCount = await requireGateway().deleteMessageRound(sessionId || MAIN_TAB_ID, roundN)
    return { success: true, deletedCount, roundN }
  },

  'task-notification:get-pending-tab': () => {
    // Spreading undefined adds nothing, so without a gateway the answer is just success.
    return { success: true, ...getGatewayInstance()?.getPendingTaskNotificationTab() }
  },
  'task-notification:ack-open-tab': ({ tabId = '' }) =>
    getGatewayInstance()?.acknowledgeTaskNotificationOpenTab(tabId)
      ? { success: true }
      : { success: false, error: '通知导航已变化或不存在' },
  'task-completion:unread-get': () => {
    return { success: true, tabIds: getGatewayInstance()?.getUnreadTaskCompletionTabIds() ?? [] }
  },
  'task-completion:unread-ack': ({ tabId = '' }) => {
    getGatewayInstance()?.acknowledgeTaskCompletionUnread(tabId)
    return { success: true }
  },

  'system-prompt:invalidate': () => {
    getGatewayInstance()?.invalidateAllSystemPrompts()
    return undefined
  },
  'scheduled-task': async ({ action = '', ...fields }) => {
    const tool = createScheduledTaskTool()
    const request = { ...fields, action }
    const { details, isError } = await tool.execute(generateExecutionId('scheduled-task'), request)
    // The tool flags a failure in its result, so it is turned into a message here. On success the
    // details become fields of the answer itself.
    return isError ? { success: false, message: `错误: ${details?.error}` } : { success: true, ...details }
  },
  'skill-manager': async ({ action = '', ...fields }) => {
    const gateway = requireGateway()
    try {
      const answer = await gateway.handleSkillManagerRequest({ ...fields, action })
      // The cast checks nothing at run time: the gateway's answer is passed on as it is.
      return answer as Result<Record<string, unknown>>
    } catch (error) {
      return { success: false, error: getErrorMessage(error) }
    }
  },
} satisfies Group
