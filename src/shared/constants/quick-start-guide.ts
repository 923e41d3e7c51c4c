import { GUIDE_EN } from './quick-start-guide-en.ts'
import { GUIDE_ZH } from './quick-start-guide-zh.ts'

/** What an agent reads to answer questions about Korvane. Languages other than `en` get the Chinese guide. */
export function getQuickStartGuide(language: string): string {
  return language === 'en' ? GUIDE_EN : GUIDE_ZH
}
