/*
 * Draws the visible end of a conversation, one bubble per message. Whether a question gets its own
 * delete action is worked out from the whole conversation.
 */
import { memo, useMemo } from 'react'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { getAnsweredRounds } from '#renderer/state/conversation/message-list.ts'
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

/**
 * Being memoised, it skips drawing while its props stay the same by reference. Callers should keep
 * the delete callback stable.
 */
export const MessageList = memo(function MessageList({
  messages,
  displayedMessages,
  isLoading,
  onDeleteRound,
  ...bubble
}: MessageListProps) {
  const answeredRounds = useMemo(() => getAnsweredRounds(messages), [messages])
  // While loading, the last user message marks the round still being answered.
  const runningRound = isLoading ? messages.findLast(({ role }) => role === 'user')?.roundN : undefined
  // With round 1 answered, round 2 left without an answer and round 3 running, only the question
  // of round 2 qualifies. Messages without a round number never do.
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
            <MessageBubble
              {...bubble}
              message={message}
              onDeleteRound={onDeleteRound}
              showUserDeleteAction={isUnanswered(message)}
            />
          </div>
        ) : (
          <MessageBubble key={message.id} {...bubble} message={message} onDeleteRound={onDeleteRound} />
        ),
      )}
    </div>
  )
})
