import { Segmented } from '#renderer/components/ui/Segmented.tsx'
import { sendPageEvent } from '#renderer/state/page-events.ts'
import { type Language, storeLanguage } from '#renderer/text/language.ts'
import { useLanguage } from '#renderer/text/use-language.ts'

const LANGUAGES: { value: Language; label: string }[] = [
  { value: 'zh', label: '中' },
  { value: 'en', label: 'EN' },
]

/** The page's root tells the host of the new language, as it does at the start. */
export function LanguageToggle() {
  const language = useLanguage()
  const choose = (chosen: Language) => {
    if (chosen === language) return
    storeLanguage(chosen)
    sendPageEvent('korvane-lang-change')
  }
  return <Segmented label="Language" options={LANGUAGES} value={language} onChange={choose} />
}
