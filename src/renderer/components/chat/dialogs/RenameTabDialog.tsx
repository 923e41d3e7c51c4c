/*
 * Asks for a new title for one agent and sends it, trimmed, to the host. Each input passes through
 * the shared title rules, which limit the length, and the counter and the save button follow from
 * the resulting text. SettingDialog runs the saving and shows an error thrown here.
 */
import { useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { selectText } from '#renderer/components/ui/select-text.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import {
  applyTabTitleInput,
  getTabTitleLength,
  MAX_TAB_TITLE_LENGTH,
  validateTabTitle,
} from '#shared/utils/tab-title.ts'
import { SettingDialog } from './SettingDialog.tsx'

const TEXTS = {
  zh: { title: '智能体重命名', placeholder: '输入名称', save: '保存', failed: '重命名失败' },
  en: { title: 'Rename Tab', placeholder: 'Enter name', save: 'Save', failed: 'Rename failed' },
}

/** The new title comes back with an event of the host. */
export function RenameTabDialog({ tab, onClose }: { tab: AgentTab; onClose: () => void }) {
  const texts = TEXTS[useLanguage()]
  const [title, setTitle] = useState(tab.title)
  // Can exceed the limit while an input method is composing, because that text is not cut until it
  // is finished. Hence the separate length check for saving and the "over" style of the counter.
  const length = getTabTitleLength(title)
  // Refuses a title of only blanks, for one, so the save button is off for it.
  const check = validateTabTitle(title)
  return (
    <SettingDialog
      layerId="tab-dialogs"
      title={texts.title}
      width={360}
      submitLabel={texts.save}
      canSubmit={check.success && length <= MAX_TAB_TITLE_LENGTH}
      onSubmit={async () => {
        // A refusal arrives as an ordinary answer, not as a rejection. It has to be thrown, or
        // SettingDialog would take the save as done and close.
        const answer = await ApiClient.renameTab(tab.id, title.trim())
        if (!answer.success) throw new Error(answer.error || texts.failed)
      }}
      onClose={onClose}
    >
      <div className="input">
        <input
          // biome-ignore lint/a11y/noAutofocus: the dialog has been opened to type here.
          autoFocus
          ref={selectText}
          aria-label={texts.placeholder}
          placeholder={texts.placeholder}
          data-shortcut-owner="renameInput"
          value={title}
          onChange={({ target, nativeEvent }) =>
            setTitle(applyTabTitleInput(target.value, (nativeEvent as InputEvent).isComposing))
          }
          onCompositionEnd={({ currentTarget }) => setTitle(applyTabTitleInput(currentTarget.value, false))}
        />
        <span
          className={`meta num ${length > MAX_TAB_TITLE_LENGTH ? 'over' : length === MAX_TAB_TITLE_LENGTH ? 'full' : ''}`}
        >
          {length} / {MAX_TAB_TITLE_LENGTH}
        </span>
      </div>
    </SettingDialog>
  )
}
