/*
 * Lets an agent clear its own conversation or read it back as one text to summarise. A call is
 * split into a name and at most one argument, then passed to the matching action, which reaches
 * the conversation through the gateway by the session id given when the tool was made. Errors
 * thrown by an action are logged and turned into failed results, so the model gets an answer it
 * can react to. A cancelled call is the exception: it throws before any action starts.
 */
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import type { Gateway } from '#main/base/gateway.ts'
import { requireGateway } from '#main/base/gateway-slot.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { createFailedResult } from '#main/tools/failed-result.ts'
import type { ToolPlugin } from '#main/tools/registry/tool-interface.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { TOOL_NAMES } from '#types/tool-names.ts'

const logger = createLogger('Command Tool')

const DEFAULT_REVIEW_ROUNDS = 50
const MAX_REVIEW_ROUNDS = 100
const MAX_MESSAGE_LENGTH = 800

/**
 * A role without an entry is shown under its raw name.
 */
const ROLE_TITLES: Partial<Record<SessionMessage['role'], string>> = { user: '👤 用户', assistant: '🤖 AI' }

const AVAILABLE_COMMANDS = [
  '可用指令：',
  '- /new - 清空当前会话历史，开始新对话',
  '- /review [N] - 回顾历史消息（默认 50 轮，最多 100 轮）',
  '- /reload-path - 刷新环境变量',
].join('\n')

type CommandParams = { command: string }

export const CommandToolSchema = {
  type: 'object',
  required: ['command'],
  properties: { command: { type: 'string', description: '系统指令名称（如：new）' } },
}

export const commandToolPlugin: ToolPlugin = {
  metadata: {
    id: 'command',
    name: '系统指令',
    version: '1.0.0',
    description: '执行系统指令（如 /new 清空会话）',
  },
  create: ({ sessionId }) => [createCommandTool(sessionId)],
}

/** With it the agent empties or reviews its own conversation. */
function createCommandTool(sessionId: string): AgentTool<CommandParams> {
  return {
    name: TOOL_NAMES.SYSTEM_COMMAND,
    label: '系统指令',
    description: [
      '执行系统指令。可用指令：',
      '- new: 清空当前会话历史，开始新对话',
      '- review [N]: 回顾历史消息，默认 50 轮，最多 100 轮',
    ].join('\n'),
    parameters: CommandToolSchema,
    async execute(_toolCallId, { command }, signal) {
      if (signal?.aborted) throw new DOMException('系统指令执行被取消', 'AbortError')
      // "review 5" gives the name "review" and the argument "5". A leading slash, a trailing space
      // or a second argument makes the whole match fail, and the name then falls back to the empty
      // string.
      const [, name = '', argument] = /^([\w-]+)(?:\s+(\S+))?$/.exec(command) ?? []
      switch (name.toLowerCase()) {
        case '':
          return createFailedResult(`❌ 无效的指令格式: /${command}`)
        case 'new':
          // An argument after this command is accepted and ignored.
          return attempt('清空会话失败', () => startNewConversation(sessionId))
        case 'review':
          return attempt('回顾历史失败', () => reviewConversation(sessionId, argument))
        default:
          return createFailedResult(`❌ 未知指令: /${name}\n\n${AVAILABLE_COMMANDS}`, `未知指令: ${command}`)
      }
    },
  }
}

/**
 * Takes a function rather than a promise, so that whatever the action throws, at once or later,
 * ends up in the same catch.
 */
async function attempt(failure: string, action: () => Promise<ToolResult>): Promise<ToolResult> {
  try {
    // Without the await a rejected promise would leave this function before the catch could see
    // it.
    return await action()
  } catch (error) {
    logger.error(`❌ ${failure}:`, error)
    const message = getErrorMessage(error)
    return createFailedResult(`❌ ${failure}: ${message}`, message)
  }
}

function requireOwnGateway(sessionId: string): Gateway {
  // The gateway takes an empty id for the main tab, whose conversation nobody has named here.
  if (!sessionId) throw new Error('无法获取会话 ID')
  // Looked up at each call instead of being kept, so the tool can be created before a gateway is
  // there.
  return requireGateway()
}

/** Ends the very answer that this call belongs to, so nothing here may wait for that. */
async function startNewConversation(sessionId: string): Promise<ToolResult> {
  await requireOwnGateway(sessionId).clearConversation(sessionId)
  return {
    content: [{ type: 'text', text: '✅ 已清空会话历史，开始新对话' }],
    details: { success: true, command: 'new', sessionId },
  }
}

/**
 * Reads the last rounds and formats them, with a request to summarise at the end. A bad number is
 * refused before the gateway is touched, and an empty conversation counts as a success.
 */
async function reviewConversation(sessionId: string, argument?: string): Promise<ToolResult> {
  const asked = argument === undefined ? DEFAULT_REVIEW_ROUNDS : Number(argument)
  // Takes whole numbers above zero, also with leading zeros: "007" means 7, while "0", "-3", "1.5"
  // and "5x" are refused. Any NaN computed above is therefore dropped here.
  if (argument !== undefined && !/^0*[1-9]\d*$/.test(argument)) {
    return createFailedResult(`❌ 无效的轮数参数: ${argument}，请输入 1-100 之间的数字`)
  }
  // Too large a number is lowered, not refused: 150 becomes 100.
  const rounds = Math.min(asked, MAX_REVIEW_ROUNDS)
  const sessions = requireOwnGateway(sessionId).getSessionManager()
  const messages = await sessions.loadRecentMessages(sessionId, rounds)
  if (messages.length === 0) {
    return {
      content: [{ type: 'text', text: '💭 当前会话没有历史记录。' }],
      details: { success: true, command: 'review', rounds: 0 },
    }
  }
  // The heading names the rounds that were allowed, not those found: a conversation of three
  // rounds asked for 100 says 100 rounds and 6 messages.
  const text = [
    `📚 历史消息（最近 ${rounds} 轮，共 ${messages.length} 条）：\n`,
    ...messages.map(formatMessage),
    '\n⚙️ **请总结以上历史消息，回顾之前做了什么、有哪些重要信息。**',
  ].join('\n')
  return {
    content: [{ type: 'text', text }],
    details: { success: true, command: 'review', messageCount: messages.length },
  }
}

function formatMessage({ role, content }: SessionMessage): string {
  // The limit counts UTF-16 units, so the cut can fall inside an emoji. toWellFormed then replaces
  // the lone half with a replacement character, which keeps the text valid for encoding.
  const text =
    content.length > MAX_MESSAGE_LENGTH
      ? `${content.slice(0, MAX_MESSAGE_LENGTH).toWellFormed()}... (已省略)`
      : content
  return `---\n**${ROLE_TITLES[role] ?? role}**:\n${text}\n`
}
