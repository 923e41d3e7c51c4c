import { callAI } from '#main/utils/ai-client/ai-client.ts'
import type { AiMessage } from '#main/utils/ai-client/ai-client-request.ts'
import { removeEnclosed } from '#shared/utils/enclosed-text.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { truncateTabTitle } from '#shared/utils/tab-title.ts'
import { stripThinkTags } from '#shared/utils/think-tags.ts'
import type { AgentTabType } from '#types/agent-tab.ts'

const logger = createLogger('AutoTabTitle')

/** Code points of the conversation that the model is shown. */
const MAX_USER_MESSAGE_LENGTH = 4000
const MAX_ASSISTANT_MESSAGE_LENGTH = 6000
/** Han characters are wide. */
const MAX_HAN_FALLBACK_LENGTH = 12

const INSTRUCTIONS = [
  '你是会话标题生成器。',
  '根据首轮用户请求和助手回答生成一个准确、简短的标题。',
  '中文标题使用 4～12 个汉字；英文标题使用 3～8 个单词；总长度不得超过 16 个字符。',
  '只输出标题本身，不要引号、Markdown、前缀、解释或句号。',
].join('\n')

export interface AutoTabTitleResult {
  title: string
  /** `fallback`: taken from the first user message. */
  source: 'ai' | 'fallback'
}

/** Only tabs that the user opened without naming them get a title. */
export function isAutoTabTitleEligible(tab: {
  type?: AgentTabType
  titleWasExplicit: boolean
  hasAgentName: boolean
  apiCreated: boolean
  isPersistent: boolean
}): boolean {
  return (
    tab.type === 'normal' && tab.isPersistent && !tab.titleWasExplicit && !tab.hasAgentName && !tab.apiCreated
  )
}

/** `pendingDefault` is the default title that an automatic one may still replace. */
export function shouldScheduleAutoTabTitle(round: number, pendingDefault: string | undefined): boolean {
  return round === 1 && Boolean(pendingDefault)
}

/** False once the user has renamed the tab, or another automatic title was written. */
export function canApplyAutoTabTitle(
  currentTitle: string,
  pendingDefault: string | undefined,
  expectedDefault: string,
): boolean {
  return currentTitle === expectedDefault && pendingDefault === expectedDefault
}

/** Nothing when neither the model nor the user message gives a title. */
export function generateAutoTabTitleWithAI({
  sessionId,
  userMessage,
  assistantMessage,
}: {
  sessionId: string
  userMessage: string
  assistantMessage: string
}): Promise<AutoTabTitleResult | undefined> {
  return resolveAutoTabTitle(userMessage, assistantMessage, async (messages) => {
    const options = { sessionId, temperature: 0.2, maxTokens: 64, timeout: 30_000 }
    return (await callAI(messages, options)).content
  })
}

export async function resolveAutoTabTitle(
  userMessage: string,
  assistantMessage: string,
  generateTitle: (messages: AiMessage[]) => Promise<string>,
): Promise<AutoTabTitleResult | undefined> {
  try {
    const answer = await generateTitle(buildAutoTabTitleMessages(userMessage, assistantMessage))
    const title = sanitizeGeneratedTabTitle(answer)
    if (title) return { title, source: 'ai' }
  } catch (error) {
    logger.warn('AI 标题生成失败，使用首条消息回退:', error)
  }
  const title = createFallbackTabTitle(userMessage)
  return title ? { title, source: 'fallback' } : undefined
}

export function buildAutoTabTitleMessages(userMessage: string, assistantMessage: string): AiMessage[] {
  const request = cleanConversationText(userMessage, MAX_USER_MESSAGE_LENGTH)
  const answer = cleanConversationText(assistantMessage, MAX_ASSISTANT_MESSAGE_LENGTH)
  return [
    { role: 'system', content: INSTRUCTIONS },
    { role: 'user', content: `用户请求：\n${request}\n\n助手回答：\n${answer}` },
  ]
}

// What surrounds the user's words, but says nothing of what the conversation is about.
/** The work prompt of a tab with a project folder, up to its last sentence. */
const WORK_PROMPT =
  /^\[系统指令\s*-\s*工作提示词[^\]]+\][\s\S]*?选择绑定后，该文件夹作为专项项目工作区，智能体会优先操作项目目录。\s*/
const REFERENCE_LINE = /^\[(?:参考图|参考文件|附件)\d+\][ \t]*[:：][ \t]*\S+[ \t]*$/gm
const SYSTEM_HINT = /\[系统提示:[^\]]*\]/g
const ATTACHMENT = /@附件\d+@/g
const PATH = /(?:file:\/\/)?(?:~\/|\/Users\/|\/home\/|[A-Za-z]:\\)\S*/g

/** The beginning of what was said, at most so many code points. */
function cleanConversationText(text: string, maximum: number): string {
  const withoutReferences = text.replace(WORK_PROMPT, '').replace(REFERENCE_LINE, '')
  const words = removeEnclosed(withoutReferences, SYSTEM_HINT, ']').replace(ATTACHMENT, '').replace(PATH, '')
  // No code point is longer than two units.
  const beginning = words
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, maximum * 2)
  return [...beginning].slice(0, maximum).join('')
}

const LABEL = /^(?:标题|title)\s*[:：-]\s*/i
/** Markdown, quotation marks and, at the end, punctuation; models nest them in any order. */
const LEADING_MARKS = /^[`*_#\s“”‘’"'《》【】]+/
const TRAILING_MARKS = /[`*_#\s“”‘’"'《》【】。！？!?；;：:，,、]+$/
const ATTACHMENT_NAME = /^(?:参考图|参考文件|附件)\s*\d+$/

/** The title within a model's answer, or an empty text. */
export function sanitizeGeneratedTabTitle(text: string): string {
  const lines = stripThinkTags(text).split('\n')
  const title = (lines.find((line) => line.trim()) ?? '')
    .trim()
    // A model that repeats one mark without end would keep the patterns busy for seconds.
    .slice(0, 1000)
    .replace(LABEL, '')
    .replace(LEADING_MARKS, '')
    .replace(TRAILING_MARKS, '')
    .replace(/\s+/g, ' ')
  return ATTACHMENT_NAME.test(title) ? '' : truncateTabTitle(title)
}

/** The beginning of the user's message, or an empty text. */
export function createFallbackTabTitle(userMessage: string): string {
  const title = cleanConversationText(userMessage, MAX_USER_MESSAGE_LENGTH)
    .replace(/^用\S+帮我\s*/, '')
    .replace(/^[\s,，。:：;；!?！？]+|[\s,，。:：;；!?！？]+$/g, '')
  return truncateTabTitle(title, /\p{Script=Han}/u.test(title) ? MAX_HAN_FALLBACK_LENGTH : undefined)
}
