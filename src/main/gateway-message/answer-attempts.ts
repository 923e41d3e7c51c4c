import type { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type { McpInvocationSource, SendMessageOptions } from '#main/base/gateway.ts'
import { runWithMcpInvocationSource } from '#main/base/mcp-invocation-source.ts'
import { TaskNotificationRun } from '#main/notifications/task-notification-run.ts'
import { MANUAL_LONG_THINKING_RETRY_PROMPT } from '#shared/constants/follow-up-prompts.ts'
import { removeAppendedNotices } from '#shared/utils/appended-notices.ts'
import { getSafeErrorMessage } from '#shared/utils/errors.ts'
import { generateUserMessageId, generateUUID } from '#shared/utils/identifiers.ts'
import { sleep } from '#shared/utils/waiting.ts'
import { type AnswerRequest, AnswerRun, type AnswerServices } from './answer-run.ts'
import {
  formatAgentStateFailure,
  formatConnectionFailure,
  isAgentStateError,
  isAIConnectionError,
} from './failure-texts.ts'
import type { Message, MessageTurn } from './message-turn.ts'

/** What a stopped agent gets to let go before it is asked again. */
export const STOP_PAUSE = 1000

/** What an agent says to another one begins so. */
const CROSS_AGENT_PREFIX = '[来自 '

/** Has a message answered, with a second try when that may help. Tells the user of failures. */
export class AnswerAttempts {
  readonly #services: AnswerServices

  constructor(services: AnswerServices) {
    this.#services = services
  }

  /** Fails only before the first try. */
  async answer(turn: MessageTurn, runtime: AgentRuntime): Promise<void> {
    if (turn.message.options.clearHistory) await runtime.clearMessageHistory()
    const request = this.#createRequest(turn)
    let reason: string
    try {
      await this.#run(turn, runtime, request)
      return
    } catch (error) {
      reason = getSafeErrorMessage(error)
    }
    const isConnectionLost = isAIConnectionError(reason)
    const mayHelp = isConnectionLost || (turn.isQueued && isAgentStateError(reason))
    // An answer that was complete isn't asked for again, whatever failed afterwards.
    if (!mayHelp || !turn.isAnswering) {
      await this.#reportFailure(turn, request, reason, reason, `❌ 处理失败：${reason}`)
      return
    }

    try {
      const renewed = turn.isQueued ? await restart(runtime) : await this.#replace(turn, reason)
      if (!turn.isAnswering) {
        request.notice?.complete('cancelled')
        return
      }
      const { content, notice } = request
      await this.#run(turn, renewed, turn.isQueued ? request : { content, notice })
    } catch (error) {
      const finalReason = getSafeErrorMessage(error)
      const format = isConnectionLost ? formatConnectionFailure : formatAgentStateFailure
      const text = format(finalReason)
      await this.#reportFailure(turn, request, finalReason, text, `❌ ${text}`)
    }
  }

  #createRequest({ tabId, message, isQueued }: MessageTurn): AnswerRequest {
    const { content, options, startedAt } = message
    const { source, isSupplementary, userMessageId } = options
    const shownText = getShownText(message)
    // What another agent said while this one was busy shows in the answer.
    const isShown = shownText && !(isQueued && content.startsWith(CROSS_AGENT_PREFIX))
    const notifier = source === 'desktop' && !isSupplementary && this.#services.host.taskCompletionNotifier
    return {
      content,
      sentAt: isQueued ? undefined : startedAt,
      userMessageId: userMessageId ?? (isShown ? this.#sendUserMessage(shownText, tabId) : undefined),
      notice: notifier ? new TaskNotificationRun(notifier, tabId, startedAt) : undefined,
    }
  }

  /** Answers the id under which the message is shown from now on. */
  #sendUserMessage(content: string, sessionId: string): string {
    const messageId = generateUserMessageId()
    this.#services.events.sendStream({ messageId, content, done: true, role: 'user', sessionId })
    return messageId
  }

  async #run(turn: MessageTurn, runtime: AgentRuntime, request: AnswerRequest): Promise<void> {
    const source = resolveMcpSource(turn.message.options)
    const { mcpScope } = turn
    const scope = source && runtime.beginMcpToolTask(source, mcpScope?.runId ?? generateUUID(), mcpScope)
    if (!scope) runtime.clearMcpToolTask()
    const run = new AnswerRun(this.#services, turn, runtime, request)
    turn.run = run
    turn.message.options.onAnswer?.(run.messageId)
    try {
      await runWithMcpInvocationSource(source, () => run.execute())
    } finally {
      // A second try goes on with the tools that this one has found.
      turn.mcpScope = scope && (runtime.getMcpToolTaskScope() ?? scope)
      if (scope) runtime.endMcpToolTask(scope.runId)
    }
  }

  async #replace(turn: MessageTurn, reason: string): Promise<AgentRuntime> {
    turn.isRecovering = true
    try {
      const options = { recreate: true, reason: `AI 连接错误: ${reason}` }
      turn.runtime = await this.#services.host.resetSessionRuntime(turn.tabId, options)
    } finally {
      turn.isRecovering = false
    }
    if (!turn.runtime) throw new Error('重新创建 Runtime 失败')
    return turn.runtime
  }

  /** Whoever wrote from a chat platform doesn't see the page. */
  async #reportFailure(
    turn: MessageTurn,
    { notice }: AnswerRequest,
    reason: string,
    text: string,
    connectorText: string,
  ): Promise<void> {
    const { host, events } = this.#services
    events.sendError(text, turn.tabId, turn.run?.messageId)
    if (!turn.isQueued) await host.sendResponseToConnector(turn.tabId, connectorText).catch(() => {})
    notice?.complete('failed', reason)
  }
}

/** The page leaves it to the running answer to show an addition, but that answer may have ended or not begun yet. */
function getShownText({ content, options }: Message): string | undefined {
  const isMissing = options.isSupplementary && content !== MANUAL_LONG_THINKING_RETRY_PROMPT
  return options.displayContent || (isMissing ? removeAppendedNotices(content) : undefined)
}

async function restart(runtime: AgentRuntime): Promise<AgentRuntime> {
  await runtime.stopGeneration()
  await sleep(STOP_PAUSE)
  return runtime
}

/** A message without a source gets no MCP tools. */
function resolveMcpSource({ mcpSource, source }: SendMessageOptions): McpInvocationSource | undefined {
  return mcpSource ?? (source === 'desktop' ? 'interactive' : undefined)
}
