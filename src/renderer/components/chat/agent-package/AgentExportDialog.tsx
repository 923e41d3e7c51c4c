/*
 * Lets the user choose what goes into an agent's package and hands the choice to the caller in one
 * piece. The dialog keeps the ticks, the password and the chosen skills as local state, and loads
 * the installed skills and the agent's bound folder by itself. The export runs outside: the caller
 * reports it through isExporting, which blocks a second submit and shows the progress with its
 * stop action.
 */
import { useState } from 'react'
import { readBoundFolder, readInstalledSkills } from '#renderer/components/chat/dialogs/agent-dialog.ts'
import { CheckRow } from '#renderer/components/chat/dialogs/CheckRow.tsx'
import { SkillChoices } from '#renderer/components/chat/dialogs/SkillChoices.tsx'
import { Dialog } from '#renderer/components/ui/Dialog.tsx'
import { Field } from '#renderer/components/ui/Field.tsx'
import { Notice } from '#renderer/components/ui/Notice.tsx'
import { useLoaded } from '#renderer/state/use-loaded.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { PackageProgress } from './PackageProgress.tsx'
import type { ExportChoice } from './use-agent-export-import.ts'
import './agent-package.css'

const TEXTS = {
  zh: {
    title: '导出智能体',
    notice: '请选择导出内容。工作提示词始终随 Agent 导出；记忆、历史记录和项目目录可选。',
    content: '导出内容',
    workPrompt: '工作提示词（必选）',
    memory: '记忆',
    history: '历史记录',
    project: '项目目录',
    noProject: '当前智能体未绑定项目目录',
    password: '密码保护（可选）',
    noPassword: '留空则不加密',
    skills: '一起导出的 Skill（可选）',
    loading: '加载中...',
    noSkills: '暂无已安装的 Skill',
    cancel: '取消',
    exporting: '导出中...',
    // The number counts the chosen skills only; the ticks for memory, history and project don't
    // change it.
    export: (count: number) => `导出 (${count} Skill)`,
  },
  en: {
    title: 'Export Agent',
    notice:
      'Choose what to export. The work prompt is always included; memory, history and Project Directory are optional.',
    content: 'Export Content',
    workPrompt: 'Work Prompt (required)',
    memory: 'Memory',
    history: 'Chat History',
    project: 'Project Directory',
    noProject: 'No Project Directory bound',
    password: 'Password (optional)',
    noPassword: 'Leave empty for no encryption',
    skills: 'Skills to bundle (optional)',
    loading: 'Loading...',
    noSkills: 'No installed Skills',
    cancel: 'Cancel',
    exporting: 'Exporting...',
    export: (count: number) => `Export (${count})`,
  },
}

interface AgentExportDialogProps {
  tabId: string
  /**
   * Owned by the caller. The dialog neither sets it after submitting nor closes by itself.
   */
  isExporting: boolean
  onExport: (choice: ExportChoice) => void
  /**
   * Separate from closing: the cancel button calls onClose alone, and only the progress display
   * leads here.
   */
  onStop: () => void
  onClose: () => void
}

/** What of an agent goes into its package. */
export function AgentExportDialog({ tabId, isExporting, onExport, onStop, onClose }: AgentExportDialogProps) {
  const texts = TEXTS[useLanguage()]
  // The optional parts start unticked, so nothing beyond the work prompt is exported unless the
  // user asks for it.
  const [included, setIncluded] = useState({ memory: false, history: false, project: false })
  const [password, setPassword] = useState('')
  // Typed as read-only, so a selection is changed by handing over a new set. Altering the old one
  // in place would not make React draw again.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const skills = useLoaded('skills', readInstalledSkills)
  // Loaded under the tab id, because the folder belongs to one agent, while the skills above share
  // a fixed key.
  const boundFolder = useLoaded(tabId, () => readBoundFolder(tabId))
  // Builds on the latest state instead of the rendered one, so quick successive toggles of
  // different parts don't overwrite each other.
  const toggle = (part: keyof typeof included) => setIncluded((known) => ({ ...known, [part]: !known[part] }))
  // A tick counts only with a known folder. If project is ticked but boundFolder is undefined, the
  // row shows as unticked and the export gets false, whatever the stored tick says.
  const hasProject = included.project && boundFolder !== undefined
  // Uses hasProject instead of the raw tick, so what is exported matches what the row shows. The
  // work prompt isn't mentioned in the choice because it isn't optional. The set becomes an array
  // in the order in which it holds the skills.
  const submit = () =>
    onExport({
      skillNames: [...chosen],
      includeMemory: included.memory,
      includeHistory: included.history,
      includeProjectDirectory: hasProject,
      password,
    })

  // The skills list has three states: undefined shows the loading hint, an empty list shows that
  // none are installed, and a filled one shows the choices without a hint. The work prompt row is
  // ticked and disabled, to show that it is included without letting the user remove it.
  return (
    <Dialog
      layerId="agent-export-dialog"
      className="agent-package-dialog"
      style={{ width: 'min(500px, 100%)', height: 'min(680px, 82vh)' }}
      title={texts.title}
      onClose={onClose}
      footer={
        <>
          {isExporting && <PackageProgress onStop={onStop} />}
          <button type="button" className="btn" onClick={onClose}>
            {texts.cancel}
          </button>
          <button type="button" className="btn primary" disabled={isExporting} onClick={submit}>
            {isExporting ? texts.exporting : texts.export(chosen.size)}
          </button>
        </>
      }
    >
      <Notice>{texts.notice}</Notice>
      <fieldset className="field">
        <legend className="label">{texts.content}</legend>
        <div className="choices">
          <CheckRow checked disabled>
            {texts.workPrompt}
          </CheckRow>
          <CheckRow checked={included.memory} onChange={() => toggle('memory')}>
            {texts.memory}
          </CheckRow>
          <CheckRow checked={included.history} onChange={() => toggle('history')}>
            {texts.history}
          </CheckRow>
          <CheckRow
            checked={hasProject}
            disabled={boundFolder === undefined}
            onChange={() => toggle('project')}
            note={boundFolder ?? texts.noProject}
          >
            {texts.project}
          </CheckRow>
        </div>
      </fieldset>
      <Field label={texts.password}>
        <input
          type="password"
          className="input"
          autoComplete="new-password"
          placeholder={texts.noPassword}
          value={password}
          onChange={({ target }) => setPassword(target.value)}
        />
      </Field>
      <fieldset className="field">
        <legend className="label">{texts.skills}</legend>
        <div className="choices">
          {skills && <SkillChoices skills={skills} chosen={chosen} onChange={setChosen} />}
        </div>
        {!skills?.length && <span className="hint">{skills ? texts.noSkills : texts.loading}</span>}
      </fieldset>
    </Dialog>
  )
}
