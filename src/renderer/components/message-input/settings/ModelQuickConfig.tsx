/*
 * Lets the user pick the chat model of a tab and offers ways into the model settings. The
 * profiles, the selected id and the storing of a choice come from useProfileChoice with the chat
 * model source. Besides the list there is a settings button, and a second, worded button when
 * there is nothing to choose from.
 */
import { SlidersHorizontal } from 'lucide-react'
import { memo } from 'react'
import { getModelIcon } from '#renderer/components/icons/choose-model-icon.tsx'
import { QuickSelect } from '#renderer/components/QuickSelect/QuickSelect.tsx'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { useCommandExecutor } from '#renderer/shortcuts/use-shortcuts.ts'
import type { Language } from '#renderer/text/language.ts'
import { chatModelSource } from './profile-source.ts'
import { useProfileChoice } from './use-profile-choice.ts'

const TEXTS = {
  zh: {
    none: '未配置模型',
    tip: '模型配置',
    select: '选择当前 Tab 使用的模型',
    setUp: '点击这里可以配置模型',
    settings: '打开模型配置',
  },
  en: {
    none: 'No model configured',
    tip: 'Model configuration',
    select: 'Select model for current tab',
    setUp: 'Click here to configure a model',
    settings: 'Open model configuration',
  },
}

interface ModelQuickConfigProps {
  language: Language
  tabId: string
  disabled: boolean
  /**
   * Runs as soon as an entry is picked, before the host has answered, so also for a choice that is
   * refused later.
   */
  onChosen?: () => void
}

/** The model that the agent on screen talks to. */
export const ModelQuickConfig = memo(function ModelQuickConfig({
  language,
  tabId,
  disabled,
  onChosen,
}: ModelQuickConfigProps) {
  const texts = TEXTS[language]
  // Until isLoaded is true, an empty list only means that no answer has come, so neither the empty
  // label nor the set-up button is shown. A failed read counts as loaded with no profiles, and
  // then both appear.
  const { profiles, selectedId, isLoaded, choose } = useProfileChoice(chatModelSource, tabId)
  const commands = useCommandExecutor()
  const openSettings = () => void commands.execute('app.settings.open', { tab: 'model' })
  return (
    <>
      <QuickSelect
        value={selectedId}
        options={profiles.map(({ id, modelId, providerType, providerId }) => ({
          value: id,
          label: modelId || id,
          icon: getModelIcon(modelId, providerType || providerId, 13),
        }))}
        onChange={(id) => {
          // The choice isn't waited for: choose reports a refusal or an error by a toast of its
          // own and doesn't reject for them.
          onChosen?.()
          void choose(id)
        }}
        disabled={disabled}
        ariaLabel={texts.select}
        tooltip={texts.tip}
        emptyLabel={isLoaded ? texts.none : ''}
        showSelectedIcon
      />
      {isLoaded && profiles.length === 0 && !disabled && (
        <button type="button" className="btn quiet sm set-up" onClick={openSettings}>
          {texts.setUp}
        </button>
      )}
      <IconButton
        className="optional"
        icon={SlidersHorizontal}
        label={texts.settings}
        disabled={disabled}
        onClick={openSettings}
      />
    </>
  )
})
