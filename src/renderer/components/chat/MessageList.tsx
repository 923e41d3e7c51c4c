import { type ComponentProps, memo, useMemo } from 'react'
import { ErrorBoundary } from '#renderer/components/ui/ErrorBoundary.tsx'
import { Notice } from '#renderer/components/ui/Notice.tsx'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { getAnsweredRounds } from '#renderer/state/conversation/message-list.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { FileChange } from '#types/file-change.ts'
import { MessageBubble } from './message/MessageBubble.tsx'
import './message-list.css'

interface MessageListProps {
  /** The whole loaded conversation. */
  messages: ChatMessage[]
  /** The end of it that is drawn. */
  displayedMessages: ChatMessage[]
  isLoading: boolean
  agentName: string
  userName: string
  activeTabId: string
  fileChanges: FileChange[]
  onDeleteRound: (roundN: number) => void
}

export const MessageList = memo(function MessageList({
  messages,
  displayedMessages,
  isLoading,
  onDeleteRound,
  ...bubble
}: MessageListProps) {
  const answeredRounds = useMemo(() => getAnsweredRounds(messages), [messages])
  const runningRound = isLoading ? messages.findLast(({ role }) => role === 'user')?.roundN : undefined
  const isUnanswered = ({ roundN }: ChatMessage) =>
    roundN !== undefined && roundN !== runningRound && !answeredRounds.has(roundN)
  return (
    <div className="message-list">
      {displayedMessages.map((message) =>
        message.role === 'user' ? (
          <div
            key={message.id}
            className="conversation-anchor-target"
            data-conversation-message-id={message.id}
          >
            <SafeBubble
              {...bubble}
              message={message}
              onDeleteRound={onDeleteRound}
              showUserDeleteAction={isUnanswered(message)}
            />
          </div>
        ) : (
          <SafeBubble key={message.id} {...bubble} message={message} onDeleteRound={onDeleteRound} />
        ),
      )}
    </div>
  )
})

const UNREADABLE = { zh: '这条消息无法显示。', en: "This message can't be shown." }

/** One message with content that nobody expected must not blank the conversation. */
function SafeBubble(props: ComponentProps<typeof MessageBubble>) {
  const fallback = <Notice kind="error">{UNREADABLE[useLanguage()]}</Notice>
  return (
    <ErrorBoundary fallback={fallback}>
      <MessageBubble {...props} />
    </ErrorBoundary>
  )
}
