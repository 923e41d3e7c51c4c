import { AgentApiError } from '#main/agent-api/errors.ts'

/** Settings of the agent that a message brings along. They stay after it. */
export interface RequestedAgentOptions {
  modelName?: string
  imageModelName?: string
  videoModelName?: string
  qaMode?: boolean
}

export interface MessageRequest {
  message: string
  /** As given, blanks included. */
  agentName?: string
  agentId?: string
  /** For an agent that the request creates. */
  groupName: string
  files: unknown[]
  options: RequestedAgentOptions
  waitReply: boolean
  timeout: unknown
  callbackUrl: unknown
  callbackReadme: unknown
  metadata: unknown
}

/** A field of another type than it should have counts as absent. */
export function readMessageRequest(body: unknown): MessageRequest {
  const fields = Object(body) as Record<string, unknown>
  const { message, files, qaMode, waitReply, timeout, callbackUrl, callbackReadme, metadata } = fields
  if (typeof message !== 'string' || !message)
    throw new AgentApiError('MESSAGE_REQUIRED', '缺少 message 参数')
  return {
    message,
    agentName: typeof fields.agentName === 'string' ? fields.agentName : undefined,
    agentId: typeof fields.agentId === 'string' ? fields.agentId : undefined,
    groupName: readTrimmed(fields.groupName),
    files: Array.isArray(files) ? files : [],
    options: {
      modelName: readTrimmed(fields.modelName) || undefined,
      imageModelName: readTrimmed(fields.imageModelName) || undefined,
      videoModelName: readTrimmed(fields.videoModelName) || undefined,
      qaMode: typeof qaMode === 'boolean' ? qaMode : undefined,
    },
    waitReply: waitReply !== false,
    timeout,
    callbackUrl,
    callbackReadme,
    metadata,
  }
}

export function readTrimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
