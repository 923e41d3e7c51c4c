/*
 * Shows a button that opens a small panel, in which the image tool and the video tool of a tab are
 * chosen. The panel holds two rows of the same component, which differ in their texts, icons,
 * settings page and profile source. Each row loads and stores its choice through useProfileChoice,
 * so the two don't affect each other. The component itself keeps only whether the panel is open.
 */
import { memo, type ReactNode, useRef, useState } from 'react'
import { getImageToolIcon, getVideoToolIcon } from '#renderer/components/icons/choose-model-icon.tsx'
import { ImageGlyph, SettingsGlyph, VideoGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { QuickSelect } from '#renderer/components/QuickSelect/QuickSelect.tsx'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { useOutsidePress } from '#renderer/components/ui/use-outside-press.ts'
import { useCommandExecutor, useShortcutLayer } from '#renderer/shortcuts/use-shortcuts.ts'
import type { Language } from '#renderer/text/language.ts'
import type { ToolConfigProfile } from '#types/config.ts'
import { imageToolSource, type ProfileSource, videoToolSource } from './profile-source.ts'
import { useProfileChoice } from './use-profile-choice.ts'

const TEXTS = {
  zh: {
    title: '生成模型选择',
    tip: '选择生图工具和视频工具',
    hint: '分别选择工具',
    image: { name: '图片生成', none: '未配置生图工具', select: '选择生图工具', settings: '进入生图工具设置' },
    video: { name: '视频生成', none: '未配置视频工具', select: '选择视频工具', settings: '进入视频工具设置' },
  },
  en: {
    title: 'Generation model selection',
    tip: 'Choose image and video tools',
    hint: 'Choose each tool',
    image: {
      name: 'Image generation',
      none: 'No image tool configured',
      select: 'Select image tool',
      settings: 'Open image tool settings',
    },
    video: {
      name: 'Video generation',
      none: 'No video tool configured',
      select: 'Select video tool',
      settings: 'Open video tool settings',
    },
  },
}

interface GenerationModelQuickConfigProps {
  language: Language
  tabId: string
  disabled: boolean
}

/** With what the agent on screen makes images and videos. */
export const GenerationModelQuickConfig = memo(function GenerationModelQuickConfig({
  language,
  tabId,
  disabled,
}: GenerationModelQuickConfigProps) {
  const texts = TEXTS[language]
  // Choosing a tool leaves this untouched, so both tools can be set in one opening. The panel
  // closes by the button, by a press outside or by the shortcut layer's dismissal.
  const [isOpen, setIsOpen] = useState(false)
  // Wraps both the button and the panel, so a press on either counts as inside.
  const control = useRef<HTMLSpanElement>(null)
  // The layer is active only while the panel is open, and its dismissal closes the panel.
  useShortcutLayer(isOpen, {
    id: 'generation-models',
    type: 'transient',
    scope: 'app',
    blocksLowerScopes: false,
    dismiss: () => setIsOpen(false),
  })
  // The predicate picks out the presses that must not close the panel. Were the button not among
  // them, a press on it could close the panel and the click that follows would open it again.
  useOutsidePress(
    isOpen,
    // The lists of the choices lie outside the panel.
    (target) => control.current?.contains(target) || target.closest('.quick-select-list') !== null,
    () => setIsOpen(false),
  )

  // Both rows get the same tab and the same disabled state, so a panel that is open when the
  // composer becomes disabled stays visible with its controls disabled.
  const choice = { tabId, disabled }
  return (
    <span ref={control} className="generation-models optional">
      <IconButton
        icon={ImageGlyph}
        label={texts.tip}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        disabled={disabled}
        onClick={() => setIsOpen(!isOpen)}
      />
      {isOpen && (
        <div role="dialog" aria-label={texts.title} className="menu">
          <header>
            {texts.title}
            <span className="meta">{texts.hint}</span>
          </header>
          <ToolChoice
            {...choice}
            texts={texts.image}
            icon={<Icon icon={ImageGlyph} />}
            source={imageToolSource}
            getIcon={getImageToolIcon}
            settingsPage="image-tool"
          />
          <ToolChoice
            {...choice}
            texts={texts.video}
            icon={<Icon icon={VideoGlyph} />}
            source={videoToolSource}
            getIcon={getVideoToolIcon}
            settingsPage="video"
          />
        </div>
      )}
    </span>
  )
})

interface ToolChoiceProps {
  tabId: string
  disabled: boolean
  texts: { name: string; none: string; select: string; settings: string }
  icon: ReactNode
  /**
   * Typed by what image and video profiles have in common. A source only hands profiles out and
   * never takes one in, so a source of a more specific profile fits here.
   */
  source: ProfileSource<ToolConfigProfile>
  getIcon: (provider: string, model: string) => ReactNode
  /**
   * Passed as the subTab when the settings are opened at their tools tab.
   */
  settingsPage: string
}

/**
 * One row of the panel. Each instance has its own state in useProfileChoice, so a failed load or a
 * refused choice of one tool leaves the other row as it is. A profile with an empty model is
 * labelled with its id.
 */
function ToolChoice({ tabId, disabled, texts, icon, source, getIcon, settingsPage }: ToolChoiceProps) {
  const { profiles, selectedId, choose } = useProfileChoice(source, tabId)
  const commands = useCommandExecutor()
  return (
    <div className="choice">
      {icon}
      <span className="grow">{texts.name}</span>
      <QuickSelect
        value={selectedId}
        options={profiles.map(({ id, model, provider }) => ({
          value: id,
          label: model || id,
          icon: getIcon(provider, model),
        }))}
        onChange={choose}
        disabled={disabled}
        ariaLabel={texts.select}
        emptyLabel={texts.none}
        showSelectedIcon
      />
      <IconButton
        icon={SettingsGlyph}
        label={texts.settings}
        disabled={disabled}
        onClick={() => void commands.execute('app.settings.open', { tab: 'tools', subTab: settingsPage })}
      />
    </div>
  )
}
