import { AgentApiError } from '#main/agent-api/errors.ts'
import { type MessageRequest, readTrimmed } from './message-request.ts'

/**
 * For a caller who doesn't wait: tells the agent to report the end of its work. The agent does it with its tools; the
 * host calls nobody.
 */
export function readCallback(
  { callbackUrl, callbackReadme, metadata }: MessageRequest,
  allowedSchemes: readonly string[] = [],
): string {
  if (typeof callbackUrl !== 'string' || !callbackUrl) {
    throw new AgentApiError('CALLBACK_URL_REQUIRED', '异步模式（waitReply: false）必须提供 callbackUrl')
  }
  const scheme = URL.parse(callbackUrl)?.protocol
  if (!scheme) {
    throw new AgentApiError('CALLBACK_URL_INVALID', 'callbackUrl 格式不合法（需要完整 URL）')
  }
  if (allowedSchemes.length > 0 && !allowedSchemes.includes(scheme)) {
    const allowed = allowedSchemes.map((name) => name.slice(0, -1)).join('/')
    const given = scheme.slice(0, -1)
    throw new AgentApiError('CALLBACK_URL_INVALID', `callbackUrl 协议必须为 ${allowed}，当前为 ${given}`)
  }
  const readme = readTrimmed(callbackReadme)
  if (!readme) {
    throw new AgentApiError(
      'CALLBACK_README_REQUIRED',
      '异步模式必须提供 callbackReadme（告诉 Agent 如何调用回调接口，包括 method/headers/body/鉴权等）',
    )
  }
  return buildAsyncCallbackInstruction(callbackUrl, readme, metadata)
}

function buildAsyncCallbackInstruction(callbackUrl: string, readme: string, metadata: unknown): string {
  const hasMetadata =
    (typeof metadata === 'object' || typeof metadata === 'string') && Object.keys(metadata ?? {}).length > 0
  return [
    '',
    '---',
    '',
    '【异步任务回调说明 — 完成任务后必须执行】',
    '',
    '本次为异步委托任务，无论成功还是失败，都需要你在任务结束时主动调用下方的回调接口通知调用方。',
    '',
    `回调地址（callbackUrl）：${callbackUrl}`,
    ...(hasMetadata
      ? [
          `任务标识（metadata）：${JSON.stringify(metadata)}`,
          '  请在回调 body 中带上该 metadata，便于调用方识别对应任务。',
        ]
      : []),
    '',
    '回调接口使用说明（callbackReadme）：',
    '```',
    readme,
    '```',
    '',
    '请选用合适的工具（如 bash + curl、web_fetch 等）完成回调调用。',
    '回调失败时请重试 1-2 次，仍失败则记录错误信息后结束任务。',
  ].join('\n')
}
