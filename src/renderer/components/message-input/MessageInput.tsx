/*
 * Takes what the user writes for the agent of the active tab and hands it to onSend, or to
 * onDirectReply for a customer. The draft, kept by tab id, holds the text: typing goes from the
 * field into the draft, and a layout effect brings other draft changes back to the field. Keys
 * pass through handleKey, where input methods, mention deletion, suggestions, sending and history
 * get their turn in that order. Speech, dialogs and replies finish later, when another tab may be
 * shown, so such code keeps its own tabId and compares it with shownTabId.
 */
import { type KeyboardEvent, memo, useEffect, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { getFileName } from '#renderer/agent-files/agent-file-path.ts'
import { isDesktopMode } from '#renderer/client/host.ts'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { hasSettingsPage } from '#renderer/components/SystemSettings/settings-pages.tsx'
import { useCommandExecutor, useShortcutLabel } from '#renderer/shortcuts/use-shortcuts.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { onPageEvent } from '#renderer/state/page-events.ts'
import { insertTextAtCaret } from '#renderer/state/text-edit.ts'
import { useLatest } from '#renderer/state/use-latest.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { AttachmentPreviews } from './attachments/AttachmentPreviews.tsx'
import { AttachmentUploader } from './attachments/AttachmentUploader.tsx'
import { selectDroppedFiles } from './attachments/attachment-limits.ts'
import { useTabAttachments } from './attachments/use-tab-attachments.ts'
import { changeComposerDraft, useComposerDraft } from './composer-draft.ts'
import { describeClearing } from './describe-clearing.tsx'
import { MentionHighlights } from './MentionHighlights.tsx'
import { MessageComposerBox } from './MessageComposerBox.tsx'
import type { MessageInputProps } from './message-input-props.ts'
import { SendStopButton } from './SendStopButton.tsx'
import { SmartKfReplyModeSwitch } from './SmartKfReplyModeSwitch.tsx'
import { GenerationModelQuickConfig } from './settings/GenerationModelQuickConfig.tsx'
import { ModelQuickConfig } from './settings/ModelQuickConfig.tsx'
import { SecurityBoundaryToggle } from './settings/SecurityBoundaryToggle.tsx'
import { MessageInputSuggestionsLayer } from './suggestions/MessageInputSuggestionsLayer.tsx'
import { deleteMentionToken } from './suggestions/mention-tokens.ts'
import { getSuggestionId, SUGGESTION_MENU_ID } from './suggestions/SuggestionMenu.tsx'
import { useSuggestions } from './suggestions/use-suggestions.ts'
import { useInputHistory } from './use-input-history.ts'
import { useTextChange } from './use-text-change.ts'
import { useWriting } from './use-writing.ts'
import { VoiceInputControl } from './voice/VoiceInputControl.tsx'
import './message-input.css'

/**
 * Looked up by language, then by `message` or, in a customer service tab, by the reply mode
 * itself. A new reply mode therefore needs a text of the same name in both languages.
 */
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

/**
 * One array for all renders. A default of `[]` in the parameters would be a new array each time
 * and look like a change to whatever compares it.
 */
const NO_TABS: AgentTab[] = []

/** Where the user writes to the agent on screen. */
export const MessageInput = memo(function MessageInput({
  ref,
  onSend,
  disabled = false,
  isGenerating = false,
  disableStop = false,
  activeTabId,
  tabs = NO_TABS,
  isSmartKfTab = false,
  wecomReplyMode = 'agent',
  onWecomReplyModeChange,
  onDirectReply,
}: MessageInputProps) {
  // With `||` an empty id leads to the main tab, as a missing one does.
  const tabId = activeTabId || MAIN_TAB_ID
  const language = useLanguage()
  // Callbacks keep the tabId of the render that made them. After a wait, this ref tells which tab
  // is shown by then.
  const shownTabId = useLatest(tabId)
  const field = useRef<HTMLTextAreaElement>(null)
  const draft = useComposerDraft(tabId)
  const [writing, followCaret] = useWriting(tabId, draft.text, field)
  const history = useInputHistory(tabId)
  // Takes the tab id with each call, so that late text such as speech reaches the tab it was meant
  // for.
  const changeText = useTextChange(tabId, field)
  const { attachments, isUploading, addFiles, addFileReference, removeAttachment } = useTabAttachments(
    tabId,
    field,
    changeText,
  )
  const commands = useCommandExecutor()
  const stopShortcut = useShortcutLabel('chat.stop')
  const confirm = useConfirm()

  // As `value` it would be written into the markup, too, which takes long for long texts.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each agent has a field of its own.
  useLayoutEffect(() => {
    // After typing, field and draft agree and nothing is written. They differ when the draft
    // changed elsewhere, as when sending empties it. Writing a different value moves the caret to
    // the end, hence the comparison first.
    if (field.current && field.current.value !== draft.text) field.current.value = draft.text
  }, [draft.text, tabId])

  const focus = useStableCallback(() => field.current?.focus())
  // Shared by paste and by the parent's drop handler. The draft goes along because what it already
  // holds leaves less room for new files.
  const dropFiles = (files: FileList | File[]) => void addFiles(selectDroppedFiles([...files], draft))
  // Without a dependency list the handle is made anew after each render, so a drop is measured
  // against the present draft.
  useImperativeHandle(ref, () => ({ handleDroppedFiles: dropFiles }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever opens a tab wants to write to its agent.
  useLayoutEffect(() => {
    // A disabled field can't take the focus. `disabled` is a dependency, so the effect runs again
    // once the field is enabled.
    if (disabled) return
    takeFocus(field.current)
    // Whatever closed just now may have given the focus elsewhere.
    const timer = setTimeout(() => takeFocus(field.current), 100)
    // A change of tab within the 100 ms cancels the second attempt, as does unmounting.
    return () => clearTimeout(timer)
  }, [disabled, tabId])

  const insertText = useStableCallback(({ text }: { text: string }) => {
    // Goes through writing.apply, like the edits from handleKey, instead of setting the draft
    // directly.
    if (field.current && text) writing.apply(insertTextAtCaret(field.current, text))
  })
  useEffect(() => onPageEvent('korvane:insert-message-input', insertText), [insertText])
  const insertFile = useStableCallback(({ filePath, fileName }: { filePath: string; fileName: string }) => {
    if (!field.current) return
    // Read at the moment of the event: the reference belongs where the caret or the selection is
    // now.
    const { selectionStart, selectionEnd } = field.current
    // An event with an empty fileName gets its name from the path.
    addFileReference(filePath, fileName || getFileName(filePath), selectionStart, selectionEnd)
  })
  useEffect(() => onPageEvent('korvane:add-file-reference', insertFile), [insertFile])

  const addSpeech = (speech: string) => {
    // The user may have gone on to another agent.
    if (tabId === shownTabId.current) focus()
    // Works on the text it is given, not on `draft.text`, which may be older than the speech. A
    // space is put between unless the text is empty or ends in a space or line break: "hello" and
    // "world" become "hello world" with the caret at 11.
    changeText(tabId, (text) => {
      const content = `${text}${text === '' || /[ \n]$/.test(text) ? '' : ' '}${speech}`
      return { content, caret: content.length }
    })
  }

  // Resolves to true if the user agreed and the same tab is still shown. After a refusal the focus
  // goes back to the field.
  const confirmClearing = async () => {
    const isConfirmed = await confirm(describeClearing(language))
    if (!isConfirmed) focus()
    // Whatever has brought up another agent meanwhile: that one isn't meant.
    return isConfirmed && tabId === shownTabId.current
  }
  // Puts an undelivered reply before whatever was typed since: "Hi" and a newer "there" become
  // "Hi", a line break and "there", with the caret at 8, the end.
  const giveBack = (text: string) =>
    changeText(tabId, (next) => {
      const content = next ? `${text}\n${next}` : text
      return { content, caret: content.length }
    })
  // Serves the Enter key and both sending actions of the button. isSupplementary marks a message
  // sent while an answer is still running.
  const send = async (isSupplementary = false) => {
    const text = draft.text.trim()
    // The button is disabled in these cases, but Enter gets here without it, so they are checked
    // again.
    if (!text || disabled || isUploading) return
    // Typing the command asks the same question as choosing it from the menu. Case and outer
    // spaces don't matter: " /NEW " counts, "/new topic" doesn't.
    if (text.toLowerCase() === '/new' && !(await confirmClearing())) return
    if (isSmartKfTab && wecomReplyMode === 'direct' && onDirectReply) {
      // Emptied before the answer is known, so the user can write on at once. If the reply turns
      // out not to be sent, giveBack restores the text.
      changeComposerDraft(tabId, { text: '' })
      void onDirectReply(text).then((isSent) => isSent || giveBack(text))
    } else {
      const { images, files } = draft
      // Empty lists are passed as undefined, so the receiver sees either real attachments or none.
      const isSent = onSend(text, images.length ? images : undefined, files.length ? files : undefined, {
        isSupplementary,
      })
      // A message that wasn't accepted stays in the draft, attachments included, and doesn't enter
      // the history.
      if (!isSent) return
      history.record(text)
      changeComposerDraft(tabId, { text: '', images: [], files: [] })
    }
    focus()
  }
  // Runs a command by its name without the slash. `stop` goes to the command executor, while
  // others are sent as a message, `new` becoming "/new". If that message isn't accepted, the typed
  // text stays.
  const runCommand = async (name: string) => {
    if (name === 'new' && !(await confirmClearing())) return
    if (name === 'stop') void commands.execute('chat.stop')
    else if (!onSend(`/${name}`)) return
    changeComposerDraft(tabId, { text: '' })
    // The field is empty now, so stepping through earlier inputs must not go on from where it was.
    history.endNavigation()
    focus()
  }
  const suggestions = useSuggestions(writing, {
    tabs,
    attachments,
    addFileReference,
    isCustomerService: isSmartKfTab,
    runCommand,
  })

  // The order matters: each branch leaves to the next what it doesn't want, and a key that none
  // takes keeps its normal effect in the browser.
  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const { key, shiftKey, currentTarget } = event
    // Comes first, since Enter may just confirm a word in the input method and must not send the
    // message.
    if (isComposing(event)) return
    if (key === 'Backspace' || key === 'Delete') {
      const { value, selectionStart, selectionEnd } = currentTarget
      const edit = deleteMentionToken(value, selectionStart, selectionEnd, key, suggestions.agentTitles)
      // Without an edit no mention is concerned, and the browser deletes as usual.
      if (!edit) return
      event.preventDefault()
      writing.apply(edit)
    } else if (suggestions.handleKey(event)) {
      return
    } else if (key === 'Enter' && !shiftKey) {
      event.preventDefault()
      // Checked after preventDefault: while slash commands are busy, Enter neither sends nor adds
      // a line break.
      if (suggestions.slashCommands.isBusy()) return
      // Enter during a running answer sends a supplement, as the button does when there is text.
      void send(isGenerating)
    } else {
      // Shift+Enter gets here too. If the history has no edit for it, the browser adds the line
      // break.
      const edit = history.navigate(event)
      if (!edit) return
      event.preventDefault()
      writing.apply(edit)
    }
  }

  const { open } = suggestions
  const quickSettings = { language, tabId, disabled }
  return (
    <div className="message-input">
      <MessageInputSuggestionsLayer language={language} tabId={tabId} suggestions={suggestions} />
      {isSmartKfTab && onWecomReplyModeChange && (
        <SmartKfReplyModeSwitch language={language} mode={wecomReplyMode} onChange={onWecomReplyModeChange} />
      )}
      <MessageComposerBox
        ref={field}
        language={language}
        tabId={tabId}
        disabled={disabled}
        placeholder={PLACEHOLDERS[language][isSmartKfTab ? wecomReplyMode : 'message']}
        aria-autocomplete="list"
        aria-controls={open && SUGGESTION_MENU_ID}
        aria-activedescendant={open?.items.length ? getSuggestionId(open.selectedIndex) : undefined}
        onChange={(event) => {
          // The draft has to hold the new text before followCaret looks at the caret in it.
          changeComposerDraft(tabId, { text: event.target.value })
          followCaret(event)
        }}
        onKeyDown={handleKey}
        onKeyUp={followCaret}
        onClick={followCaret}
        onPaste={(event) => {
          const { files } = event.clipboardData
          // Pasted text is left to the browser, which keeps it in the field's undo.
          if (files.length === 0) return
          event.preventDefault()
          dropFiles(files)
        }}
        highlights={
          <MentionHighlights text={draft.text} agentTitles={suggestions.agentTitles} field={field} />
        }
        attachments={
          <AttachmentPreviews
            language={language}
            tabId={tabId}
            attachments={attachments}
            onRemove={removeAttachment}
          />
        }
        controls={
          <>
            <AttachmentUploader
              language={language}
              count={attachments.length}
              isUploading={isUploading}
              onFiles={addFiles}
            />
            <ModelQuickConfig {...quickSettings} onChosen={focus} />
            {hasSettingsPage('tools') && <GenerationModelQuickConfig {...quickSettings} />}
            <span className="grow" />
            <SecurityBoundaryToggle {...quickSettings} />
            {isDesktopMode() && (
              <VoiceInputControl language={language} disabled={disabled} onResult={addSpeech} />
            )}
            <SendStopButton
              language={language}
              text={draft.text}
              disabled={disabled || isUploading}
              disableStop={disableStop}
              isGenerating={isGenerating}
              stopShortcut={stopShortcut}
              onSend={() => void send()}
              onStop={() => void commands.execute('chat.stop')}
              onSendSupplement={() => void send(true)}
            />
          </>
        }
      />
    </div>
  )
})

/** The user may be busy in something above the page. */
function takeFocus(field: HTMLTextAreaElement | null): void {
  // Without an active element the condition holds and the field gets the focus. An open dialog,
  // menu or list box that contains the focus keeps it.
  if (!document.activeElement?.closest('[role=dialog], [role=menu], [role=listbox]')) field?.focus()
}

/** Keys of an input method are its own. Some browsers tell them only by this code. */
function isComposing({ nativeEvent, keyCode }: KeyboardEvent): boolean {
  return nativeEvent.isComposing || keyCode === 229
}
