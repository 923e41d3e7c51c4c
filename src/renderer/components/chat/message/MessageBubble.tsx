/*
 * Draws one message: speaker, attachments, content and footer. The content is first read by role,
 * which takes the lines naming attachments out of a user message and hands them on as references.
 * The remaining text goes to both MessageContent and MessageFooter, so what is shown and what is
 * copied start from the same string. The tab's id goes down by context as well as by props. An
 * error boundary stands around all this, and isSameMessageBubble decides whether new props draw
 * the bubble again.
 */
import { CircleAlert } from 'lucide-react'
import { memo, useMemo } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { ErrorBoundary } from '#renderer/components/ui/ErrorBoundary.tsx'
import { Notice } from '#renderer/components/ui/Notice.tsx'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { stripVisibleThinkContent } from '#shared/utils/think-tags.ts'
import { ActiveTabContext } from './active-tab.ts'
import { extractReferenceFiles, extractReferenceImages } from './attachment-references.ts'
import { MessageAttachments } from './MessageAttachments.tsx'
import { MessageContent } from './MessageContent.tsx'
import { MessageFooter } from './MessageFooter.tsx'
import type { MessageBubbleProps } from './message-bubble-props.ts'
import { isSameMessageBubble } from './same-message-bubble.ts'
import './message-bubble.css'

const UNREADABLE = { zh: '这条消息无法显示。', en: "This message can't be shown." }

/** One message of a conversation. With content that nobody expected, it must not blank the others. */
export const MessageBubble = memo(function MessageBubble(props: MessageBubbleProps) {
  const fallback = <Notice kind="error">{UNREADABLE[useLanguage()]}</Notice>
  return (
    <ErrorBoundary fallback={fallback}>
      <Bubble {...props} />
    </ErrorBoundary>
  )
}, isSameMessageBubble)

/** Who speaks, what is attached, and the text with the agent's work in it. */
function Bubble({
  message,
  agentName = 'Korvane',
  userName = 'user',
  onDeleteRound,
  showUserDeleteAction = false,
  fileChanges,
  activeTabId,
}: MessageBubbleProps) {
  const { role, content } = message
  // This must run below the boundary: an error thrown in MessageBubble itself would pass it by.
  // Changes to other fields of the message keep the earlier result and its arrays.
  const { text, images, files } = useMemo(() => readMessage(role, content), [role, content])
  return (
    <ActiveTabContext value={activeTabId}>
      <article className={`message-bubble ${role}`}>
        {role === 'system' && <Icon icon={CircleAlert} small />}
        <SpeakerLabel message={message} agentName={agentName} userName={userName} />
        <MessageAttachments
          message={message}
          tabId={activeTabId}
          referenceImages={images}
          referenceFiles={files}
        />
        <MessageContent message={message} text={text} fileChanges={fileChanges} tabId={activeTabId} />
        <MessageFooter
          message={message}
          text={text}
          onDeleteRound={onDeleteRound}
          showUserDeleteAction={showUserDeleteAction}
        />
      </article>
    </ActiveTabContext>
  )
}

/** What its author wrote: neither the lines that name attachments nor the agent's thinking. */
function readMessage(role: ChatMessage['role'], content: string) {
  // An answer may quote lines that look like references; they stay in its text.
  if (role !== 'user') return { text: stripVisibleThinkContent(content), images: [], files: [] }
  // The second search runs on what the first one left, so the text loses both kinds of lines.
  // '[参考图1]: /c.png\n\n看' gives one image and the text '看'.
  const { entries: images, text: withFiles } = extractReferenceImages(content)
  const { entries: files, text } = extractReferenceFiles(withFiles)
  return { text, images, files }
}

interface SpeakerLabelProps {
  message: ChatMessage
  agentName: string
  userName: string
}

function SpeakerLabel({ message, agentName, userName }: SpeakerLabelProps) {
  if (message.role === 'system') return <div className="who">[SYSTEM]</div>
  // The mark counts for assistant messages alone. These and system messages get a fixed label
  // without the prompt sign.
  if (message.role === 'assistant' && message.isSubAgentResult)
    return <div className="who">[TASK-COMPLETE]</div>
  return (
    <div className="who">
      {message.role === 'user' ? userName : agentName}
      <i>:~&gt;</i>
    </div>
  )
}
