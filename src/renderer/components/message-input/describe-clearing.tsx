/*
 * Builds the question shown before a chat history is cleared, with its irreversible parts marked
 * as dangerous.
 */
import type { ConfirmRequest } from '#renderer/components/ConfirmDialog/confirm-request.ts'
import type { Language } from '#renderer/text/language.ts'

// Every second part is what can't be taken back.
const TEXTS = {
  zh: {
    title: '清空当前会话历史',
    message: ['执行后将', '删除当前窗口的所有历史消息', '，此操作', '不可恢复', '！是否继续？'],
  },
  en: {
    title: 'Clear Current Chat History',
    message: [
      'This will ',
      'delete all history messages in the current window',
      '. This action ',
      'cannot be undone',
      '. Continue?',
    ],
  },
}

/** Asks before a conversation is cleared. */
export function describeClearing(language: Language): ConfirmRequest {
  // Parts are told apart by index alone: in both languages 1 and 3 are highlighted, 0, 2 and 4 are
  // plain. A new translation has to start with a plain part and alternate.
  const { title, message } = TEXTS[language]
  return {
    title,
    danger: true,
    message: message.map((part, index) =>
      index % 2 === 0 ? (
        part
      ) : (
        <span key={part} className="confirm-danger-text">
          {part}
        </span>
      ),
    ),
  }
}
