import { ArrowUp, Square } from 'lucide-react'
import { type KeyboardEvent, memo, useEffect, useImperativeHandle, useRef } from 'react'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { useCommandExecutor } from '#renderer/shortcuts/use-shortcuts.ts'
import { onPageEvent } from '#renderer/state/page-events.ts'
import { insertTextAtCaret } from '#renderer/state/text-edit.ts'
import { useKeptState } from '#renderer/state/use-kept-state.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { MessageInputProps } from './message-input-props.ts'
import './message-input.css'

const TEXTS = {
  zh: { message: '消息', send: '发送', stop: '停止' },
  en: { message: 'Message', send: 'Send', stop: 'Stop' },
}

/** Stands for the composer, which is being built: it takes plain text and no attachments. */
export const MessageInput = memo(function MessageInput({
  ref,
  onSend,
  disabled = false,
  isGenerating = false,
  activeTabId = 'default',
  wecomReplyMode = 'agent',
  onDirectReply,
}: MessageInputProps) {
  const texts = TEXTS[useLanguage()]
  const [draft, setDraft] = useKeptState(`draft:${activeTabId}`, '')
  const field = useRef<HTMLTextAreaElement>(null)
  const commands = useCommandExecutor()
  useImperativeHandle(ref, () => ({ focus: () => field.current?.focus(), handleDroppedFiles() {} }), [])

  const insert = useStableCallback(({ text }: { text: string }) => {
    if (field.current) setDraft(insertTextAtCaret(field.current, text).content)
    field.current?.focus()
  })
  useEffect(() => onPageEvent('korvane:insert-message-input', insert), [insert])

  const send = () => {
    const text = draft.trim()
    if (!text || disabled) return
    if (wecomReplyMode === 'direct' && onDirectReply) onDirectReply(text)
    else onSend(text)
    setDraft(undefined)
  }
  const sendByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }
  return (
    <div className="message-input" data-shortcut-scope="composer" data-shortcut-owner="composer">
      <textarea
        ref={field}
        rows={1}
        aria-label={texts.message}
        disabled={disabled}
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
        onKeyDown={sendByKey}
      />
      {isGenerating && (
        <IconButton icon={Square} label={texts.stop} onClick={() => void commands.execute('chat.stop')} />
      )}
      <IconButton icon={ArrowUp} label={texts.send} disabled={disabled || !draft.trim()} onClick={send} />
    </div>
  )
})
