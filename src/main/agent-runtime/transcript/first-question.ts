import type { TranscriptMessage } from '#main/agent-loop/contract.ts'

/** Leaves out what stands before the user's first words: some services refuse a request that begins otherwise. */
export function beginWithQuestion(messages: TranscriptMessage[]): TranscriptMessage[] {
  const start = messages.findIndex(isQuestion)
  return messages.filter(({ role }, position) => position >= start || role === 'system')
}

function isQuestion({ role, content }: TranscriptMessage): boolean {
  if (role !== 'user') return false
  return typeof content === 'string'
    ? content.trim() !== ''
    : content.some((part) => part.type !== 'text' || part.text.trim() !== '')
}
