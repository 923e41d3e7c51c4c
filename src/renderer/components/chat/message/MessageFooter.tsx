/*
 * Draws the line of facts and buttons under a message, or nothing at all. Which of the two is
 * decided by role: a user message needs the caller's consent and a round that can be deleted, an
 * answer needs a known duration, and a system message has no footer. Deleting is left to the
 * caller, who is given the round's number.
 */
import { Trash2 } from 'lucide-react'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { formatDuration, formatTimestamp } from '#shared/utils/date-time.ts'
import { CopyButton } from './CopyButton.tsx'

const TEXTS = {
  zh: {
    status: '状态',
    noReply: '未生成回复',
    duration: '执行时间',
    sentAt: '发送于',
    copyMessage: '复制消息',
    copyReply: '复制回答',
    deleteMessage: '删除这条用户消息',
    deleteRound: '删除本轮对话',
  },
  en: {
    status: 'Status',
    noReply: 'No reply generated',
    duration: 'Duration',
    sentAt: 'sent at',
    copyMessage: 'Copy message',
    copyReply: 'Copy reply',
    deleteMessage: 'Delete this user message',
    deleteRound: 'Delete this round',
  },
}

interface MessageFooterProps {
  message: ChatMessage
  /** What its author wrote. */
  text: string
  onDeleteRound?: (roundN: number) => void
  showUserDeleteAction: boolean
}

/** Facts and actions below an answer, or below a user message that never got one. */
export function MessageFooter({ message, text, onDeleteRound, showUserDeleteAction }: MessageFooterProps) {
  const { role, roundN, timestamp, sentAt, totalDuration, modelId, cacheHitRate } = message
  const texts = TEXTS[useLanguage()]
  // Both the number and the handler are needed. Comparing with undefined lets round 0 through,
  // which a test for truth would not.
  const deleteRound = roundN !== undefined && onDeleteRound ? () => onDeleteRound(roundN) : undefined
  if (role === 'user') {
    // Without its delete button, a user message shows neither the status nor the copy button.
    if (!showUserDeleteAction || !deleteRound) return null
    return (
      <footer className="num">
        <span>
          {texts.status}: {texts.noReply}
        </span>
        <span>
          ({texts.sentAt} {formatTimestamp(sentAt ?? timestamp)})
        </span>
        <span className="actions">
          <CopyButton label={texts.copyMessage} text={text} />
          <IconButton small icon={Trash2} label={texts.deleteMessage} onClick={deleteRound} />
        </span>
      </footer>
    )
  }
  // A duration of 0 still counts as known.
  if (role === 'system' || totalDuration === undefined) return null
  // The hit rate stands in the same brackets as the time, so it is left out when sentAt is
  // missing. Unlike a user message, an answer doesn't fall back to timestamp.
  return (
    <footer className="num">
      <span>
        {texts.duration}: {formatDuration(totalDuration)}
      </span>
      {sentAt !== undefined && (
        <span>
          ({texts.sentAt} {formatTimestamp(sentAt)}
          {cacheHitRate !== undefined && `-${cacheHitRate}`})
        </span>
      )}
      {modelId && <span className="truncate">{modelId}</span>}
      <span className="actions">
        <CopyButton label={texts.copyReply} text={text} />
        {deleteRound && <IconButton small icon={Trash2} label={texts.deleteRound} onClick={deleteRound} />}
      </span>
    </footer>
  )
}
