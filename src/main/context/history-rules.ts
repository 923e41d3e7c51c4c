import type { TranscriptMessage } from '#main/agent-loop/contract.ts'

/** Always the same text, so that the beginning of later requests stays the same for prompt caches. */
export const HISTORY_TOOL_RESULT_PLACEHOLDER =
  '[历史工具结果已省略,如需精确内容，请根据对应 toolCall 重新读取指定片段]'

/** How the user messages begin that the system itself sends inside a run. */
const INNER_MESSAGE_PREFIXES = ['[用户补充说明', '刚才模型被中断了', '立即执行你刚才说的操作']

/** Whether the message opens a round of the conversation. */
export function isRealUserRoundMessage(message: TranscriptMessage | undefined): boolean {
  if (message?.role !== 'user') return false
  const { content } = message
  const text = typeof content === 'string' ? content : content.find((part) => part.type === 'text')?.text
  return !INNER_MESSAGE_PREFIXES.some((prefix) => text?.startsWith(prefix))
}

/** The reason why an edit failed is what keeps the model from repeating it. */
export function shouldPreserveToolResultContent(message: TranscriptMessage | undefined): boolean {
  return (
    message?.role === 'toolResult' && message.isError && message.toolName?.trim().toLowerCase() === 'edit'
  )
}
