import { DirectToolError } from '#main/tools/direct-tool.ts'
import type { SystemDirectToolExecutor } from '#main/tools/direct-tool-executor.ts'
import { isRecord } from '#shared/utils/json.ts'
import { AgentApiError, toAgentApiError } from './errors.ts'

/** Other programs may call these, whatever else agents have. */
const EXTERNAL_TOOL_NAMES = [
  'computer_use',
  'smart_decision',
  'bash',
  'edit',
  'write',
  'image_generation',
  'video_generation',
  'web_search',
  'doc_analysis',
  'whisper_audio_analysis',
  'media_analysis',
  'browser',
]

const MAX_TIMEOUT = 300_000

export async function handleDirectToolList(executor: SystemDirectToolExecutor) {
  const summaries = await executor.getDirectToolSummaries()
  return { tools: summaries.filter(({ name }) => EXTERNAL_TOOL_NAMES.includes(name)) }
}

export async function handleDirectToolCall(body: unknown, executor: SystemDirectToolExecutor) {
  const { tool, arguments: args, timeoutMs } = Object(body) as Record<string, unknown>
  if (typeof tool !== 'string' || !EXTERNAL_TOOL_NAMES.includes(tool)) {
    throw new AgentApiError('TOOL_NOT_ALLOWED', `工具未开放：${tool || '(空)'}`)
  }
  if (!isRecord(args)) {
    throw new AgentApiError('TOOL_ARGUMENTS_INVALID', 'arguments 必须是 JSON 对象')
  }
  const timeout = readToolTimeout(timeoutMs)
  const startedAt = Date.now()
  const controller = new AbortController()
  const { promise: expired, reject } = Promise.withResolvers<never>()
  const timer = setTimeout(() => {
    // First, since a tool that heeds the signal fails at once.
    reject(new AgentApiError('TOOL_TIMEOUT', `工具执行超时（${timeout}ms）`))
    controller.abort()
  }, timeout)
  try {
    // A tool that doesn't heed the signal keeps nobody waiting.
    const execution = executor.executeDirectTool(tool, args, controller.signal)
    const { toolCallId, result } = await Promise.race([expired, execution])
    return { tool, toolCallId, durationMs: Date.now() - startedAt, result }
  } catch (error) {
    throw toAgentApiError(error, error instanceof DirectToolError ? error.code : 'TOOL_EXECUTION_FAILED')
  } finally {
    clearTimeout(timer)
  }
}

function readToolTimeout(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return MAX_TIMEOUT
  return Math.min(Math.max(Math.floor(value), 1), MAX_TIMEOUT)
}
