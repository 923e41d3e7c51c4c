/*
 * Draws the editor for the model profiles: a listbox to choose from, the form of the selected
 * profile, and a footer that saves and then tries the model. The list, the selection and the
 * unsaved edits belong to useModelProfiles; the form hands its partial changes back through
 * list.change. The selected profile also goes to useModelTrial, whose state the footer shows as
 * progress, success or a problem. Until a profile is selected, only a loading line is drawn.
 */
import { Copy, Plus } from 'lucide-react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { useRegisterUnsavedChanges } from '#renderer/components/UnsavedChangesProvider/use-unsaved-changes.ts'
import { moveFocus } from '#renderer/components/ui/move-focus.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { MAX_MODEL_PROFILES } from '#shared/constants/app-info.ts'
import { ModelProfileForm } from './ModelProfileForm.tsx'
import { ModelTrialResult } from './ModelTrialResult.tsx'
import { getProfileTitle, getProviderType, MODEL_PROVIDER_LABELS } from './model-profile.ts'
import { useModelProfiles } from './use-model-profiles.ts'
import { useModelTrial } from './use-model-trial.ts'
import '../profile-settings.css'

/**
 * Both notes spell out the limit as 10, whereas the counter above the list reads
 * MAX_MODEL_PROFILES, so a change of that constant has to be repeated in these texts.
 */
const TEXTS = {
  zh: {
    title: '模型配置',
    note: '最多保存 10 个系统级模型。智能体输入框的下拉菜单会按模型 ID 显示，并为每个智能体记住选择。',
    loading: '加载中...',
    column: '模型列表',
    list: '模型配置列表',
    add: '添加模型',
    isDefault: '默认',
    copy: '复制配置',
    setDefault: '设为默认',
    remove: '删除',
    unsaved: '有未保存的修改',
    save: '保存模型配置',
    saving: '保存中...',
  },
  en: {
    title: 'Model Configs',
    note: 'Save up to 10 system-level models. The agent input selector shows model IDs and remembers the selected model for each agent.',
    loading: 'Loading...',
    column: 'Model List',
    list: 'Model configs',
    add: 'Add Model',
    isDefault: 'Default',
    copy: 'Copy Config',
    setDefault: 'Set Default',
    remove: 'Delete',
    unsaved: 'Unsaved changes',
    save: 'Save Model Configs',
    saving: 'Saving...',
  },
}

interface ModelConfigProps {
  /** The agent on screen, whose model is shown first. */
  tabId?: string
}

/** The models with which agents run. */
export function ModelConfig({ tabId }: ModelConfigProps) {
  const lang = useLanguage()
  const texts = TEXTS[lang]
  const list = useModelProfiles(tabId)
  const { profiles, selected, isFull, isDirty, isSaving } = list
  // Hands over the save function along with the dirty flag, so unsaved edits can be saved from
  // outside this page. Like the other hooks it stands above the early return, since React needs
  // the same hooks in the same order on every render.
  useRegisterUnsavedChanges('model-config', isDirty, list.save)
  // Called with undefined too, as long as nothing is selected.
  const trial = useModelTrial(selected)

  // The trial starts only when saving has reported success, so a model isn't tried with settings
  // that failed to be stored. It gets the profile as it was rendered at the click, even if the
  // selection changes while the save is running. The button is disabled only during a save, so it
  // can also be pressed with no unsaved changes.
  const saveAndTry = async () => {
    if (selected && (await list.save())) await trial.start(selected)
  }

  // Narrows selected for everything below, which reads its fields without further checks.
  if (!selected) return <p className="loading">{texts.loading}</p>
  // Keying the form by profile id remounts it for another profile, which closes an open key help;
  // the edits survive because they live in the list. A row counts as selected by object identity,
  // so selected has to be the very object found in profiles. Deleting is disabled for the last
  // remaining profile, which keeps the list from being emptied here, and missing fields are marked
  // only in the profile that incompleteId names.
  return (
    <section className="profile-settings">
      <header>
        <h2>{texts.title}</h2>
        <p>{texts.note}</p>
      </header>
      <section className="profiles" aria-label={texts.column}>
        <div className="tools">
          <span className="meta num grow">
            {profiles.length} / {MAX_MODEL_PROFILES}
          </span>
          <button type="button" className="btn quiet sm" disabled={isFull} onClick={list.add}>
            <Icon icon={Plus} small />
            {texts.add}
          </button>
        </div>
        <div role="listbox" aria-label={texts.list} onKeyDown={moveFocus}>
          {profiles.map((profile) => (
            <button
              type="button"
              role="option"
              key={profile.id}
              className="row two"
              aria-selected={profile === selected}
              onClick={() => list.select(profile.id)}
            >
              <span className="grow">
                <Tooltip content={getProfileTitle(profile)} onlyWhenOverflow>
                  <span className="truncate">{getProfileTitle(profile)}</span>
                </Tooltip>
                <span className="meta truncate">{MODEL_PROVIDER_LABELS[getProviderType(profile)][lang]}</span>
              </span>
              {profile.isDefault && <span className="badge">{texts.isDefault}</span>}
            </button>
          ))}
        </div>
      </section>
      <div className="editor">
        <div className="tools">
          <h3 className="grow truncate">{getProfileTitle(selected)}</h3>
          <button type="button" className="btn quiet sm" disabled={isFull} onClick={list.copy}>
            <Icon icon={Copy} small />
            {texts.copy}
          </button>
          <button
            type="button"
            className="btn quiet sm"
            disabled={selected.isDefault}
            onClick={list.setDefault}
          >
            {texts.setDefault}
          </button>
          <button
            type="button"
            className="btn quiet sm warn"
            disabled={profiles.length === 1}
            onClick={list.remove}
          >
            {texts.remove}
          </button>
        </div>
        <ModelProfileForm
          key={selected.id}
          profile={selected}
          areGapsMarked={selected.id === list.incompleteId}
          onChange={list.change}
        />
        <footer>
          {trial.state && <ModelTrialResult state={trial.state} />}
          {isDirty && <span className="meta">{texts.unsaved}</span>}
          <button type="button" className="btn primary" disabled={isSaving} onClick={saveAndTry}>
            {isSaving ? texts.saving : texts.save}
          </button>
        </footer>
      </div>
    </section>
  )
}
