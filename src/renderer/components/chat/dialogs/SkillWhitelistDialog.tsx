/*
 * Lets the user tick the skills allowed in customer chats and saves the same list for each agent
 * in the request. The installed skills and the stored list were read before opening and come with
 * the request. Ticks change only the local set until SettingDialog runs the save.
 */
import { Lock } from 'lucide-react'
import { useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Empty } from '#renderer/components/ui/Empty.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import { type SkillWhitelistRequest, saveForTabs } from './agent-dialog.ts'
import { SettingDialog } from './SettingDialog.tsx'
import { SkillChoices } from './SkillChoices.tsx'

const TEXTS = {
  zh: {
    title: 'Skill 白名单',
    heading: 'Skill 安全控制',
    explanation: '勾选允许在智能客服会话中使用的 Skill。未勾选的 Skill 将被禁止执行，确保客服场景的安全性。',
    none: '暂无已安装的 Skill',
    save: '保存',
  },
  en: {
    title: 'Skill Whitelist',
    heading: 'Skill Security',
    explanation: 'Select Skills allowed in Smart KF sessions. Unchecked Skills will be blocked for security.',
    none: 'No installed Skills',
    save: 'Save',
  },
}

interface SkillWhitelistDialogProps {
  dialog: SkillWhitelistRequest
  onClose: () => void
}

/** What an agent may do for customers. */
export function SkillWhitelistDialog({ dialog, onClose }: SkillWhitelistDialogProps) {
  const texts = TEXTS[useLanguage()]
  const { tabIds, skills } = dialog
  // Starts from the stored names, including those no longer installed. With "gone" stored and
  // "pdf" ticked, "gone" and "pdf" are both saved, although only "pdf" has a row. A list that
  // couldn't be read gives an empty set, and isUnknown below then warns that saving replaces it.
  // An empty set is sent as null, not as an empty list.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(() => new Set(dialog.whitelist))
  return (
    <SettingDialog
      layerId="tab-dialogs"
      title={texts.title}
      width={500}
      className="tall"
      submitLabel={texts.save}
      onSubmit={() =>
        saveForTabs(tabIds, (id) => ApiClient.setTabSkillWhitelist(id, chosen.size > 0 ? [...chosen] : null))
      }
      isUnknown={dialog.whitelist === undefined}
      onClose={onClose}
    >
      <div className="notice">
        <Icon icon={Lock} />
        <div>
          <strong>{texts.heading}</strong>
          <p>{texts.explanation}</p>
        </div>
      </div>
      <div className="choices">
        <SkillChoices skills={skills} chosen={chosen} onChange={setChosen} />
        {skills.length === 0 && <Empty title={texts.none} />}
      </div>
    </SettingDialog>
  )
}
