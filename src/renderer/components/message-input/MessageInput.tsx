import { type KeyboardEvent, memo, useEffect, useImperativeHandle, useRef } from 'react'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { useCommandExecutor, useShortcutLabel } from '#renderer/shortcuts/use-shortcuts.ts'
import { onPageEvent } from '#renderer/state/page-events.ts'
import { insertTextAtCaret } from '#renderer/state/text-edit.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import type { Language } from '#renderer/text/language.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { applyTextEdit } from './apply-text-edit.ts'
import { changeComposerDraft, useComposerDraft } from './composer-draft.ts'
import { MessageComposerBox } from './MessageComposerBox.tsx'
import type { MessageInputProps } from './message-input-props.ts'
import { SendStopButton } from './SendStopButton.tsx'
import { useInputHistory } from './use-input-history.ts'
import './message-input.css'

const PLACEHOLDERS = {
  zh: {
    message: '问我任何问题    “/”显示指令，“@”引用文件或附件，“#”引用智能体，“$”引用 Skill',
    agent: '输入问题，Agent 回答后自动回复客户...',
    direct: '输入内容，直接发送给客户...',
  },
  en: {
    message: 'Ask me anything    “/” commands, “@” files or attachments, “#” agents, “$” Skills',
    agent: 'Ask a question, Agent will reply to customer...',
    direct: 'Type message to send directly to customer...',
  },
}

/** Where the user writes to the agent on screen. */
export const MessageInput = memo(function MessageInput({
  ref,
  onSend,
  disabled = false,
  isGenerating = false,
  isSummarizing = false,
  disableStop = false,
  activeTabId,
  isSmartKfTab = false,
  wecomReplyMode = 'agent',
  onDirectReply,
}: MessageInputProps) {
  const tabId = activeTabId || 'default'
  const language = useLanguage()
  const draft = useComposerDraft(tabId)
  const history = useInputHistory(tabId)
  const field = useRef<HTMLTextAreaElement>(null)
  const commands = useCommandExecutor()
  const stopShortcut = useShortcutLabel('chat.stop')
  const confirm = useConfirm()

  const focus = () => field.current?.focus()
  useImperativeHandle(ref, () => ({ focus, handleDroppedFiles() {} }))
  useEffect(() => {
    if (disabled) return
    field.current?.focus()
    // Whatever closed just now may have given the focus elsewhere.
    const timer = setTimeout(() => field.current?.focus(), 100)
    return () => clearTimeout(timer)
  }, [disabled])

  const insert = useStableCallback(({ text }: { text: string }) => {
    if (field.current && text) applyTextEdit(field.current, insertTextAtCaret(field.current, text))
  })
  useEffect(() => onPageEvent('korvane:insert-message-input', insert), [insert])

  const send = async (isSupplementary = false) => {
    const text = draft.text.trim()
    if (!text || disabled) return
    if (text.toLowerCase() === '/new' && !(await confirm(describeClearing(language)))) {
      focus()
      return
    }
    if (isSmartKfTab && wecomReplyMode === 'direct' && onDirectReply) {
      onDirectReply(text)
      changeComposerDraft(tabId, { text: '' })
    } else {
      history.record(text)
      history.endNavigation()
      const { images, files } = draft
      onSend(text, images.length ? images : undefined, files.length ? files : undefined, { isSupplementary })
      changeComposerDraft(tabId, { text: '', images: [], files: [] })
    }
    focus()
  }

  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const { key, shiftKey, nativeEvent, currentTarget } = event
    if (nativeEvent.isComposing) return
    if (key === 'Enter' && !shiftKey) {
      event.preventDefault()
      const isAddition = isGenerating && draft.text.trim() !== ''
      if (!isAddition || !isSummarizing) void send(isAddition)
      return
    }
    const edit = history.navigate(key, currentTarget)
    if (!edit) return
    event.preventDefault()
    applyTextEdit(currentTarget, edit)
  }

  return (
    <MessageComposerBox
      ref={field}
      language={language}
      disabled={disabled}
      placeholder={PLACEHOLDERS[language][isSmartKfTab ? wecomReplyMode : 'message']}
      value={draft.text}
      onChange={(event) => changeComposerDraft(tabId, { text: event.target.value })}
      onKeyDown={handleKey}
      controls={
        <>
          <span className="grow" />
          <SendStopButton
            language={language}
            text={draft.text}
            disabled={disabled}
            disableStop={disableStop}
            isGenerating={isGenerating}
            isSummarizing={isSummarizing}
            stopShortcut={stopShortcut}
            onSend={() => void send()}
            onStop={() => void commands.execute('chat.stop')}
            onSendSupplement={() => void send(true)}
          />
        </>
      }
    />
  )
})

function describeClearing(language: Language) {
  const marked = (text: string) => <span className="confirm-danger-text">{text}</span>
  return language === 'zh'
    ? {
        title: '清空当前会话历史',
        message: (
          <>
            {'执行后将'}
            {marked('删除当前窗口的所有历史消息')}
            {'，此操作'}
            {marked('不可恢复')}
            {'！是否继续？'}
          </>
        ),
        danger: true,
      }
    : {
        title: 'Clear Current Chat History',
        message: (
          <>
            {'This will '}
            {marked('delete all history messages in the current window')}
            {'. This action '}
            {marked('cannot be undone')}
            {'. Continue?'}
          </>
        ),
        danger: true,
      }
}
