/*
 * Lets an agent read the latest conversation of its own or of another agent as a transcript. The
 * execute method refuses unknown parameters, then readContext clamps the number of rounds, finds
 * the agent, loads its messages from the session manager and narrows them down when a time bound
 * is given. Messages with the same roundN form one round, and the limits count rounds, not
 * messages. Failures become a failed result, while a cancellation is thrown on.
 */
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import type { Gateway } from '#main/base/gateway.ts'
import { requireGateway } from '#main/base/gateway-slot.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { createFailedResult } from '#main/tools/failed-result.ts'
import { findAgentByName } from '#main/tools/find-agent.ts'
import type { ToolPlugin } from '#main/tools/registry/tool-interface.ts'
import { getErrorMessage, isAbortError } from '#shared/utils/errors.ts'
import { TOOL_NAMES } from '#types/tool-names.ts'
import { formatTime, parseTimeParam } from './time-bound.ts'

const DEFAULT_ROUNDS = 2
const MAX_ROUNDS = 100
/** A time window may leave out most of what is fetched. */
const WINDOW_FACTOR = 3
const TRANSCRIPT_TIME_ZONE = 'Asia/Shanghai'

type ReadAgentContextParams = {
  targetAgentName?: string
  maxRounds?: number
  startTime?: string | number
  endTime?: string | number
}

/** Other names and numbers pass: the tool itself answers them better than a check of the schema would. */
export const ReadAgentContextSchema = {
  type: 'object',
  properties: {
    targetAgentName: {
      type: 'string',
      description: '目标智能体的名称（如"市场分析助理"）。不传则读取当前智能体自己的历史',
    },
    maxRounds: { type: 'number', description: '读取的最大对话轮数（1-100），默认 2' },
    startTime: {
      anyOf: [{ type: 'string' }, { type: 'number' }],
      description:
        '起始时间，ISO 字符串（如 "2025-01-01T00:00:00"）或时间戳（毫秒/秒）。与 maxRounds 共同作用，取交集',
    },
    endTime: {
      anyOf: [{ type: 'string' }, { type: 'number' }],
      description: '结束时间，ISO 字符串或时间戳（毫秒/秒）',
    },
  },
}

/**
 * Taken from the schema, so a parameter added there is accepted here without another change.
 */
const ALLOWED_PARAM_KEYS = Object.keys(ReadAgentContextSchema.properties)

export const readAgentContextToolPlugin: ToolPlugin = {
  metadata: {
    id: 'read-agent-context',
    name: '读取智能体历史对话',
    version: '2.0.0',
    description: '读取自己或其他智能体的历史对话，支持最近 N 轮（最高 100 轮）和时间范围过滤',
    author: 'Korvane',
    category: 'system',
    tags: ['cross-agent', 'context', 'collaboration', 'history'],
    requiresConfig: false,
  },
  create: ({ sessionId }) => [createReadAgentContextTool(sessionId)],
}

function createReadAgentContextTool(sessionId: string): AgentTool<ReadAgentContextParams> {
  return {
    name: TOOL_NAMES.READ_AGENT_CONTEXT,
    label: '读取智能体历史对话',
    description: [
      '读取目标智能体的最近对话内容（最多 100 轮，默认 2 轮）。',
      '不传 targetAgentName 则读取当前智能体自己的历史。',
      '支持 startTime/endTime 时间范围过滤。',
      '用于跨智能体协作时获取其他 Agent 的对话上下文',
    ].join(''),
    parameters: ReadAgentContextSchema,
    async execute(_toolCallId, params, signal) {
      try {
        const gateway = requireGateway()
        rejectUnknownParams(params)
        if (signal?.aborted) throw new DOMException('操作被取消', 'AbortError')
        return await readContext(gateway, sessionId, params)
      } catch (error) {
        // Rethrown so that the caller sees a cancellation, not a failed read.
        if (isAbortError(error)) throw error
        const message = getErrorMessage(error)
        return createFailedResult(`❌ 读取智能体历史失败: ${message}`, message)
      }
    },
  }
}

/** A misspelt name would otherwise read the wrong conversation. */
function rejectUnknownParams(params: ReadAgentContextParams): void {
  const unknown = Object.keys(params).filter((key) => !ALLOWED_PARAM_KEYS.includes(key))
  if (unknown.length === 0) return
  const allowed = ALLOWED_PARAM_KEYS.join(', ')
  throw new Error(
    `未知参数: ${unknown.join(', ')}。允许的参数: ${allowed}。提示：智能体名称参数是 "targetAgentName"，对话轮数参数是 "maxRounds"`,
  )
}

/**
 * Both bounds are epoch milliseconds and belong to the window; a missing one leaves that side
 * open.
 */
interface TimeWindow {
  start?: number
  end?: number
}

async function readContext(
  gateway: Gateway,
  sessionId: string,
  { targetAgentName, maxRounds = DEFAULT_ROUNDS, startTime, endTime }: ReadAgentContextParams,
): Promise<ToolResult> {
  // Drops fractions and clamps: 2.9 gives 2, 0 gives 1 and 500 gives 100.
  const rounds = Math.min(Math.max(Math.trunc(maxRounds), 1), MAX_ROUNDS)
  // A bound that can't be read as a time comes back undefined, so it is ignored rather than
  // refused.
  const window = { start: parseTimeParam(startTime), end: parseTimeParam(endTime) }
  // An empty name counts as a missing one and reads the caller's own history.
  const targetId = targetAgentName ? findAgentByName(gateway, targetAgentName).id : sessionId
  const name = targetAgentName || '当前智能体'
  const sessions = gateway.getSessionManager()

  const range = describeWindow(window)
  // The newest rounds may lie after the end of the window, so more are fetched than asked for: 6
  // for a limit of 2. selectMessages cuts them back.
  const fetched = await sessions.loadContextMessages(targetId, range ? rounds * WINDOW_FACTOR : rounds)
  const messages = range ? selectMessages(fetched, window, rounds) : fetched
  if (messages.length === 0) {
    // Without a window the range is an empty text, and && then inserts just that.
    const text = `智能体"${name}" 暂无对话记录${range && `（${range}）`}。`
    const details = { success: true, targetAgentName: name, messageCount: 0 }
    return { content: [{ type: 'text', text }], details }
  }
  // Messages without a round number are in the message count but not in this one.
  const totalRounds = getRoundNumbers(messages).length
  const head = `📖 智能体"${name}" 历史对话（${totalRounds} 轮 / ${messages.length} 条消息${range && `，${range}`}）：`
  return {
    content: [{ type: 'text', text: `${head}\n\n${messages.map(formatMessage).join('\n\n---\n\n')}` }],
    details: {
      success: true,
      targetAgentName: name,
      targetAgentId: targetId,
      messageCount: messages.length,
      totalRounds,
      maxRounds: rounds,
      ...(window.start && { startTime: new Date(window.start).toISOString() }),
      ...(window.end && { endTime: new Date(window.end).toISOString() }),
    },
  }
}

/** Empty without a bound. */
function describeWindow({ start, end }: TimeWindow): string {
  if (!start && !end) return ''
  return `时间范围：${start ? formatTime(start) : '不限'} ~ ${end ? formatTime(end) : '不限'}`
}

/** The newest rounds among the messages of the time window. */
function selectMessages(messages: SessionMessage[], window: TimeWindow, rounds: number): SessionMessage[] {
  const { start = -Infinity, end = Infinity } = window
  // With seven rounds, a limit of 2 and an end at round 5, rounds 2 to 7 are fetched, 2 to 5 pass
  // here, and 4 and 5 are kept below.
  const within = messages.filter(({ timestamp }) => timestamp >= start && timestamp <= end)
  // Needs the numeric comparison: the default sort compares as text and would misplace round 10
  // next to round 9.
  const newest = getRoundNumbers(within)
    .sort((a, b) => b - a)
    .slice(0, rounds)
  // Filtering the messages, rather than walking through the newest rounds, keeps them in the order
  // they were loaded. Those without a round number stay and don't use up the limit.
  return within.filter(({ roundN }) => roundN === undefined || newest.includes(roundN))
}

function getRoundNumbers(messages: SessionMessage[]): number[] {
  // A question and its answer share a number, so 6, 6, 7, 7 becomes [6, 7]. The empty array drops
  // messages without one.
  return [...new Set(messages.flatMap(({ roundN }) => roundN ?? []))]
}

function formatMessage({ timestamp, roundN, role, content }: SessionMessage): string {
  const round = roundN === undefined ? '' : ` [第${roundN}轮]`
  // Any role other than user is shown as the assistant.
  const speaker = role === 'user' ? '👤 用户' : '🤖 助手'
  return `[${formatTime(timestamp, TRANSCRIPT_TIME_ZONE)}]${round} ${speaker}:\n${content}`
}
