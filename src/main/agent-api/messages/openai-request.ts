/*
 * Checks the body of a chat completion request and reduces it to what an agent can take: one text,
 * the model name and a few settings. Checks run in a fixed order and the first one that fails
 * throws `OpenAIRequestError`, so a caller learns of one fault at a time.
 */
import { isRecord } from '#shared/utils/json.ts'

/** A request that this service can't take, with the field that is to blame. */
export class OpenAIRequestError extends Error {
  override readonly name = 'OpenAIRequestError'
  /**
   * Null if the body as a whole is at fault, otherwise a path such as `messages[1].content`.
   */
  readonly param: string | null

  constructor(message: string, param: string | null) {
    super(message)
    this.param = param
  }
}

export interface OpenAIRequest {
  model: string
  messageCount: number
  /** All messages as one text: the agent keeps the conversation itself. */
  message: string
  stream: boolean
  /** Which agent is meant, and its settings. */
  korvane: Record<string, unknown>
}

const SUPPORTED_ROLES = ['system', 'developer', 'user', 'assistant']

export function validateOpenAIRequest(body: unknown): OpenAIRequest {
  if (!isRecord(body)) throw new OpenAIRequestError('请求体必须是 JSON 对象', null)
  const { model, messages, n, tools, stream, korvane } = body
  if (typeof model !== 'string' || !model.trim()) throw new OpenAIRequestError('缺少 model 参数', 'model')
  if (!Array.isArray(messages) || messages.length === 0) {
    throw new OpenAIRequestError('messages 必须是非空数组', 'messages')
  }
  // Absent and 1 mean the same; even `null` is refused.
  if (n !== undefined && n !== 1) throw new OpenAIRequestError('Korvane 当前仅支持 n=1', 'n')
  if (Array.isArray(tools) && tools.length > 0) {
    throw new OpenAIRequestError('暂不支持外部 OpenAI tools；Korvane 内部工具仍会正常执行', 'tools')
  }
  return {
    model: model.trim(),
    messageCount: messages.length,
    message: flattenMessages(messages),
    stream: stream === true,
    korvane: Object(korvane),
  }
}

function flattenMessages(messages: readonly unknown[]): string {
  const parts = messages.map((message, index) => {
    const { role, content } = Object(message) as Record<string, unknown>
    if (typeof role !== 'string' || !SUPPORTED_ROLES.includes(role)) {
      const param = `messages[${index}].role`
      // An empty or missing role is reported as `unknown`.
      throw new OpenAIRequestError(`暂不支持 ${param}: ${role || 'unknown'}`, param)
    }
    return { role, text: contentToText(content, index) }
  })
  // One message with text is enough, whatever its role; blank ones beside it are kept.
  if (!parts.some(({ text }) => text.trim())) {
    throw new OpenAIRequestError('messages 中没有可发送的文本内容', 'messages')
  }
  const [first] = parts
  // A single user message goes through unchanged. Anything else gets headings, so a system message
  // `Be kind` becomes `[SYSTEM]` with the text on the next line.
  if (parts.length === 1 && first?.role === 'user') return first.text
  const texts = parts.map(({ role, text }) => `[${role.toUpperCase()}]\n${text}`)
  return `[OpenAI Chat Completions 消息]\n${texts.join('\n\n')}`
}

function contentToText(content: unknown, messageIndex: number): string {
  if (typeof content === 'string') return content
  const param = `messages[${messageIndex}].content`
  if (!Array.isArray(content)) throw new OpenAIRequestError(`${param} 必须是字符串或文本内容数组`, param)
  return content
    .map((part: unknown, index) => {
      if (typeof part !== 'object' || part === null) {
        throw new OpenAIRequestError(`${param}[${index}] 格式不合法`, `${param}[${index}]`)
      }
      const { type, text } = part as Record<string, unknown>
      // Text parts only: a picture as the first part of the first message is refused with
      // `messages[0].content[0].type`.
      if ((type === 'text' || type === 'input_text') && typeof text === 'string') return text
      throw new OpenAIRequestError(
        `暂不支持 messages 内容类型: ${type || 'unknown'}`,
        `${param}[${index}].type`,
      )
    })
    .join('')
}
