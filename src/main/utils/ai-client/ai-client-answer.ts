/*
 * Reads the text, the token usage and the error codes out of parsed AI answers, whose shape
 * depends on the API format. When there is no text, the diagnosis gathers findings into one line
 * and decides whether another attempt makes sense. The per-format helpers add to it through a
 * shared `note` callback, so the order of the calls is the order in the summary. Fields are read
 * defensively, because the answers come from outside and are only typed by assertion.
 */
import { getSafeErrorMessage } from '#shared/utils/errors.ts'
import type { ModelApiType } from '#types/config.ts'

/** The fields read from the answers of the four formats. Any of them may be missing. */
export interface AiAnswer {
  error?: string | AiError | null
  /**
   * The names of the counts differ between the formats, hence the open record; `readAnswerUsage`
   * knows which to look up.
   */
  usage?: Record<string, number | undefined> | null
  /** Google. */
  usageMetadata?: Record<string, number | undefined>
  candidates?: { content?: { parts?: { text?: string }[] }; finishReason?: string }[]
  promptFeedback?: { blockReason?: string }
  /** Anthropic. */
  content?: { type?: string; text?: string; input?: { content?: string } }[]
  stop_reason?: string | null
  /** Responses. */
  status?: string
  incomplete_details?: { reason?: string } | null
  /**
   * Only the diagnosis looks at this. The text itself is read from `output`.
   */
  output_text?: string
  output?: { type?: string; content?: ResponsesBlock[] }[]
  /** Chat completions. */
  choices?: { message?: ChatMessage; finish_reason?: string | null }[]
}

interface AiError {
  message?: string
  /**
   * Stands in when `message` is missing or empty.
   */
  msg?: string
  code?: string | number
  type?: string
  /** Google. */
  status?: string
  details?: { reason?: string }[]
}

interface ResponsesBlock {
  type?: string
  text?: string
  refusal?: string
}

interface ChatMessage {
  content?: string | null
  /**
   * Never returned as the answer's text; its length shows up in the diagnosis.
   */
  reasoning_content?: string | null
  tool_calls?: unknown[] | null
  refusal?: string | null
}

export interface AiUsage {
  promptTokens: number
  completionTokens: number
  totalTokens: number
}

/** Services that only resemble a format put other things where it has a list. */
function list<Item>(value: Item[] | null | undefined): Item[] {
  return Array.isArray(value) ? value : []
}

/**
 * Returns an empty string when the expected lists or fields are missing, so the caller has to test
 * for blank text.
 */
export function readAnswerText(answer: AiAnswer, apiType: ModelApiType): string {
  switch (apiType) {
    case 'google-generative-ai':
      // Only the first candidate counts; its parts are joined without a separator.
      return list(list(answer.candidates)[0]?.content?.parts)
        .map(({ text }) => text ?? '')
        .join('')
    case 'anthropic-messages':
      // A tool call contributes the `content` of its input, so an answer given through a tool
      // reads like plain text. Other blocks, such as thinking, become empty strings.
      return list(answer.content)
        .map(
          ({ type, text, input }) => (type === 'text' ? text : type === 'tool_use' && input?.content) || '',
        )
        .join('')
    case 'openai-responses':
      return list(answer.output)
        .flatMap(({ type, content }) => (type === 'message' ? list(content) : []))
        .map(({ type, text }) => (type === 'output_text' && text) || '')
        .join('')
    default: {
      const content = list(answer.choices)[0]?.message?.content
      // Some services may put a list or null here; anything but a string counts as no text.
      return typeof content === 'string' ? content : ''
    }
  }
}

/** Whether an output limit ended the answer before it was complete. */
export function isAnswerCutOff(answer: AiAnswer): boolean {
  // No format has to be passed, since each keeps its reason in a field of its own.
  return (
    list(answer.choices)[0]?.finish_reason === 'length' ||
    list(answer.candidates)[0]?.finishReason === 'MAX_TOKENS' ||
    answer.stop_reason === 'max_tokens' ||
    answer.incomplete_details?.reason === 'max_output_tokens'
  )
}

/** All 0 when the answer reports nothing. */
export function readAnswerUsage({ usage, usageMetadata }: AiAnswer, apiType: ModelApiType): AiUsage {
  // `usage` wins when both records are present. Missing and null counts become 0.
  const read = (name: string) => (usage ?? usageMetadata)?.[name] || 0
  if (!usage) {
    return {
      promptTokens: read('promptTokenCount'),
      completionTokens: read('candidatesTokenCount'),
      totalTokens: read('totalTokenCount'),
    }
  }
  // The total is passed on as reported and not added up: 5 and 2 without `total_tokens` give a
  // total of 0.
  if (apiType !== 'anthropic-messages' && apiType !== 'openai-responses') {
    return {
      promptTokens: read('prompt_tokens'),
      completionTokens: read('completion_tokens'),
      totalTokens: read('total_tokens'),
    }
  }
  // Anthropic counts the cached input apart; in the responses format it is part of the input.
  const cached =
    apiType === 'anthropic-messages'
      ? read('cache_read_input_tokens') + read('cache_creation_input_tokens')
      : 0
  // With 10 new, 80 read from the cache and 10 written to it, the prompt has 100 tokens.
  const promptTokens = read('input_tokens') + cached
  const completionTokens = read('output_tokens')
  return {
    promptTokens,
    completionTokens,
    totalTokens: read('total_tokens') || promptTokens + completionTokens,
  }
}

/** All fields of an error that name its kind. */
export function readErrorCodes(error: AiAnswer['error']): (string | number | undefined)[] {
  // An error that is a plain string names no code. The returned list may hold undefined entries
  // for absent fields.
  if (typeof error !== 'object' || !error) return []
  return [error.code, error.type, error.status, ...list(error.details).map(({ reason }) => reason)]
}

export interface EmptyAnswerDiagnosis {
  summary: string
  /** The same request would get no other answer. */
  fatal: boolean
}

type Note = (finding: string, isFatal?: boolean) => void

/** Why an answer holds no text. */
export function describeEmptyAiResponse(answer: AiAnswer, apiType: ModelApiType): EmptyAnswerDiagnosis {
  const findings: string[] = []
  let fatal = false
  // Once a finding is fatal the diagnosis stays so; later findings can't take it back.
  const note: Note = (finding, isFatal = false) => {
    findings.push(finding)
    fatal ||= isFatal
  }

  const upstreamError = describeUpstreamError(answer.error)
  if (upstreamError) note(`上游错误=${upstreamError}`, true)
  const { status, incomplete_details: incomplete, output_text: outputText } = answer
  // An unfinished status alone isn't fatal, but a stated reason for it is.
  if (typeof status === 'string' && status !== 'completed') note(`status=${status}`)
  if (incomplete?.reason) note(`未完成原因=${incomplete.reason}`, true)
  if (typeof outputText === 'string' && outputText.trim()) note('output_text 有内容但未被解析')

  if (apiType === 'openai-responses') describeResponsesOutput(answer, note)
  else if (apiType === 'anthropic-messages') describeAnthropicContent(answer, note)
  else if (apiType === 'google-generative-ai') describeGoogleCandidates(answer, note)
  else describeChoices(answer, note)

  // Takes the first count that is a number, so a 0 is reported too and only a missing count is
  // left out.
  const outputTokens = [
    answer.usage?.output_tokens,
    answer.usage?.completion_tokens,
    answer.usageMetadata?.candidatesTokenCount,
  ].find((count) => typeof count === 'number')
  if (outputTokens !== undefined) note(`输出tokens=${outputTokens}`)
  return { summary: findings.join('; '), fatal }
}

function describeUpstreamError(error: AiAnswer['error']): string {
  if (!error) return ''
  const { code, type, message, msg } = typeof error === 'string' ? { message: error } : error
  // An error without a message is shown whole as JSON: `{ code: 5 }` becomes `5 {"code":5}`.
  const text = `${code || type || ''} ${message || msg || JSON.stringify(error)}`
  // The cut comes last, so that `getSafeErrorMessage` sees the entire text and not an address
  // broken off at the end.
  return getSafeErrorMessage(text).trim().slice(0, 300)
}

function describeResponsesOutput(answer: AiAnswer, note: Note): void {
  const items = list(answer.output)
  note(`output=${describeTypes(items)}`)
  const blocks = items.flatMap((item) => list(item.content))
  // Block types are listed once each, whereas the item types above keep their repeats and order.
  if (blocks.length > 0) note(`内容块=${[...new Set(blocks.map(({ type = '?' }) => type))].join(',')}`)
  // Some blocks carry a refusal under another type, so either sign is enough.
  if (blocks.some(({ type, refusal }) => type === 'refusal' || typeof refusal === 'string')) {
    note('命中拒答(refusal)', true)
  }
}

function describeAnthropicContent(answer: AiAnswer, note: Note): void {
  note(`content=${describeTypes(list(answer.content))}`)
  if (answer.stop_reason) note(`stop_reason=${answer.stop_reason}`)
}

function describeGoogleCandidates({ candidates, promptFeedback }: AiAnswer, note: Note): void {
  // Tells a missing list (无) from an empty one (0).
  note(`candidates=${Array.isArray(candidates) ? candidates.length : '无'}`)
  const finishReason = list(candidates)[0]?.finishReason
  if (finishReason) note(`finishReason=${finishReason}`)
  if (promptFeedback?.blockReason) note(`blockReason=${promptFeedback.blockReason}`, true)
}

function describeChoices(answer: AiAnswer, note: Note): void {
  const choices = list(answer.choices)
  note(`choices=${choices.length}`)
  const { finish_reason: finishReason, message } = choices[0] ?? {}
  // The same request would run into the same output limit, so `length` is fatal while other
  // reasons are only noted.
  if (finishReason) note(`finish_reason=${finishReason}`, finishReason === 'length')
  const thinking = message?.reasoning_content
  if (typeof thinking === 'string' && thinking.trim()) note(`仅返回思维链(${thinking.length}字)`)
  if (list(message?.tool_calls).length > 0) note('仅返回工具调用')
  if (message?.refusal) note('命中拒答(refusal)', true)
}

function describeTypes(items: { type?: string }[]): string {
  // An item without a type shows as `?`, and an empty list as 空.
  return items.map(({ type }) => type || '?').join(',') || '空'
}
