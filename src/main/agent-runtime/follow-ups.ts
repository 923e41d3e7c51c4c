import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { MANUAL_LONG_THINKING_RETRY_PROMPT } from '#shared/constants/follow-up-prompts.ts'
import { stripThinkTags } from '#shared/utils/think-tags.ts'
import { formatErrorForUser } from './model-errors.ts'

// What the system itself says, to the model and to the user, when an answer doesn't end with one model run.

export const MAX_RETRIES = 10

export const CONTINUE_PROMPT = '立即执行你刚才说的操作。直接调用工具,不要再说明。'

export function getRetryDelay(retryNumber: number): number {
  return retryNumber <= 5 ? 2000 : 4000
}

export function formatSupplementaryPrompt(message: string): string {
  if (message === MANUAL_LONG_THINKING_RETRY_PROMPT) return message
  return `[用户补充说明,根据以下内容调整当前正在执行的任务]: ${message}`
}

/** How a message that the user sent during the answer stands inside that answer. */
export function formatSupplementaryDisplayBlock(message: string): string {
  return `\n\n> ↗️ 补充指令: ${message.split(/\r?\n/).join('\n> ')}\n\n`
}

export function formatFatalErrorBlock(error: string): string {
  return `\n\n❌ **模型调用失败**:${formatErrorForUser(error)}\n\n请检查模型配置(API Key、模型名称、权限等)后重试。`
}

export function formatRetryLimitBlock(error: string): string {
  return `\n\n❌ **模型调用失败**(已重试${MAX_RETRIES}次):${formatErrorForUser(error)}\n\n请检查网络连接或稍后重试。`
}

export const EMPTY_ANSWER_BLOCK = `\n\n❌ **模型无响应**(已重试${MAX_RETRIES}次):模型未返回任何内容,请检查模型配置或网络连接。`

const ANNOUNCEMENTS = ['开始执行', '立即执行', '现在执行', '按照计划执行', '按计划执行']

/** Whether the model stopped before it did what it said. Its thinking doesn't count as said. */
export function detectUnfinishedIntent(answer: string, messages: readonly TranscriptMessage[]): boolean {
  // The tools that the last message asks for haven't run.
  if (hasToolCall(messages.at(-1))) return true
  const text = stripThinkTags(answer)
  return ANNOUNCEMENTS.some((announcement) => text.includes(announcement)) && !messages.some(hasToolCall)
}

function hasToolCall(message: TranscriptMessage | undefined): boolean {
  return message?.role === 'assistant' && message.content.some((part) => part.type === 'toolCall')
}
