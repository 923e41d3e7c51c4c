/*
 * Lets the user type a new name for a group and hands it to the arrangement as a change of the
 * groups document. The typed text lives here until it is saved, while SettingDialog runs the
 * saving, shows a failure and closes. The group comes from the caller, which looks it up again on
 * each render.
 */
import { useState } from 'react'
import { renameAgentGroup } from '#renderer/components/chat/sidebar/group-changes.ts'
import type { AgentArrangement } from '#renderer/components/chat/sidebar/use-agent-tab-groups.ts'
import { selectText } from '#renderer/components/ui/select-text.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { AgentTabGroup } from '#types/agent-tab-groups.ts'
import { SettingDialog } from './SettingDialog.tsx'

const TEXTS = {
  zh: { title: '分组取名', save: '保存' },
  en: { title: 'Rename Group', save: 'Save' },
}

interface AgentGroupRenameDialogProps {
  group: AgentTabGroup
  arrangement: AgentArrangement
  onClose: () => void
}

export function AgentGroupRenameDialog({ group, arrangement, onClose }: AgentGroupRenameDialogProps) {
  const texts = TEXTS[useLanguage()]
  // Takes the group's name only on the first render, so a later change to the group doesn't
  // overwrite what the user is typing.
  const [name, setName] = useState(group.name)
  return (
    <SettingDialog
      layerId="agent-group-rename-dialog"
      title={texts.title}
      width={420}
      submitLabel={texts.save}
      onSubmit={() =>
        arrangement.changeAgentTabGroups((document) => renameAgentGroup(document, group.id, name))
      }
      onClose={onClose}
    >
      <input
        // biome-ignore lint/a11y/noAutofocus: the dialog is opened to type into it.
        autoFocus
        ref={selectText}
        className="input"
        aria-label={texts.title}
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
    </SettingDialog>
  )
}
