/*
 * Offers shortcut buttons to a few settings pages. Each button runs the command that opens the
 * settings and passes it the page to show, so this component doesn't depend on the settings window
 * itself.
 */
import {
  ImageGlyph,
  KnowledgeBaseGlyph,
  SettingsGlyph,
  VideoGlyph,
} from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { hasSettingsPage } from '#renderer/components/SystemSettings/settings-pages.tsx'
import { useCommandExecutor } from '#renderer/shortcuts/use-shortcuts.ts'
import { useLanguage } from '#renderer/text/use-language.ts'

/**
 * The page object does double duty: its tab decides whether the button appears, and the whole
 * object is the argument of the command.
 */
const CHOICES = [
  { zh: '快速入门', en: 'Quick Start', icon: KnowledgeBaseGlyph, page: { tab: 'quickstart' } },
  { zh: '配置模型', en: 'Configure Model', icon: SettingsGlyph, page: { tab: 'model' } },
  {
    zh: '配置图片生成模型',
    en: 'Configure Image Generation Model',
    icon: ImageGlyph,
    page: { tab: 'tools', subTab: 'image-tool' },
  },
  {
    zh: '配置视频生成模型',
    en: 'Configure Video Generation Model',
    icon: VideoGlyph,
    page: { tab: 'tools', subTab: 'video' },
  },
] as const

/** The settings that a new user needs first. */
export function QuickConfiguration() {
  const language = useLanguage()
  const commands = useCommandExecutor()
  // Taking icon and page out of a choice leaves just its two texts, which are then looked up by
  // language.
  return (
    <fieldset
      className="quick-configuration"
      aria-label={language === 'zh' ? '快捷配置' : 'Quick configuration'}
    >
      {CHOICES.filter(({ page }) => hasSettingsPage(page.tab)).map(({ icon, page, ...texts }) => (
        <button
          type="button"
          key={texts.en}
          className="btn quiet sm"
          onClick={() => void commands.execute('app.settings.open', page)}
        >
          <Icon icon={icon} small />
          {texts[language]}
        </button>
      ))}
    </fieldset>
  )
}
