import { FolderOpen, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import { saveForTabs, type WorkspaceDirsRequest } from './agent-dialog.ts'
import { CheckRow } from './CheckRow.tsx'
import { SettingDialog } from './SettingDialog.tsx'

const TEXTS = {
  zh: {
    title: '安全边界',
    inherit: '继承系统安全边界',
    custom: '自定义',
    main: '主安全边界',
    extra: '额外安全边界（可选）',
    browse: '浏览',
    remove: '移除',
    add: '添加目录',
    save: '保存配置',
  },
  en: {
    title: 'Security Boundary',
    inherit: 'Inherit system security boundary',
    custom: 'Custom',
    main: 'Main security boundary',
    extra: 'Extra security boundaries (optional)',
    browse: 'Browse',
    remove: 'Remove',
    add: 'Add directory',
    save: 'Save Configuration',
  },
}

interface WorkspaceDirsDialogProps {
  dialog: WorkspaceDirsRequest
  onClose: () => void
}

/** The folders that an agent may work in. */
export function WorkspaceDirsDialog({ dialog, onClose }: WorkspaceDirsDialogProps) {
  const texts = TEXTS[useLanguage()]
  const { tabIds, workspaceDirs, systemDirs } = dialog
  const [isCustom, setIsCustom] = useState(!!workspaceDirs?.length)
  // The main folder, then the others.
  const [dirs, setDirs] = useState(() => {
    const [main = '', ...extra] = workspaceDirs?.length ? workspaceDirs : systemDirs
    return [main, ...extra]
  })
  const changeDir = (index: number, dir: string) => setDirs((dirs) => dirs.with(index, dir))
  const chosenDirs = dirs.map((dir) => dir.trim())

  const renderDir = (dir: string, index: number) => (
    <div key={index} className="boundary-folder">
      <input
        className="input"
        aria-label={index === 0 ? texts.main : texts.extra}
        placeholder={index === 0 ? '/Users/xxx/projects' : '/Users/xxx/other'}
        value={dir}
        onChange={({ target }) => changeDir(index, target.value)}
      />
      <button
        type="button"
        className="btn"
        onClick={async () => {
          const answer = await ApiClient.selectFolder()
          if (answer.success && answer.path) changeDir(index, answer.path)
        }}
      >
        <Icon icon={FolderOpen} small />
        {texts.browse}
      </button>
      {index > 0 && (
        <IconButton
          icon={X}
          label={texts.remove}
          onClick={() => setDirs((dirs) => dirs.toSpliced(index, 1))}
        />
      )}
    </div>
  )
  return (
    <SettingDialog
      layerId="tab-dialogs"
      title={texts.title}
      width={550}
      submitLabel={texts.save}
      canSubmit={!isCustom || chosenDirs[0] !== ''}
      onSubmit={() =>
        saveForTabs(tabIds, (id) =>
          ApiClient.setTabWorkspaceDirs(id, isCustom ? chosenDirs.filter((dir) => dir !== '') : null),
        )
      }
      isUnknown={workspaceDirs === undefined}
      onClose={onClose}
    >
      <div className="choices">
        <CheckRow radioGroup="boundary" checked={!isCustom} onChange={() => setIsCustom(false)}>
          {texts.inherit}
        </CheckRow>
        <CheckRow radioGroup="boundary" checked={isCustom} onChange={() => setIsCustom(true)}>
          {texts.custom}
        </CheckRow>
      </div>
      {isCustom && (
        <>
          <div className="field">
            <span className="label">
              {texts.main}
              <span className="req">*</span>
            </span>
            {renderDir(dirs[0]!, 0)}
          </div>
          <div className="field">
            <span className="label">{texts.extra}</span>
            {dirs.slice(1).map((dir, index) => renderDir(dir, index + 1))}
            <button type="button" className="btn quiet sm" onClick={() => setDirs([...dirs, ''])}>
              <Icon icon={Plus} small />
              {texts.add}
            </button>
          </div>
        </>
      )}
    </SettingDialog>
  )
}
