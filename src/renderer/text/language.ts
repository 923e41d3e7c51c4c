const LANGUAGE_STORAGE_KEY = 'korvane-language'

export type Language = 'zh' | 'en'

/** For what happens now. What is drawn follows `useLanguage`. */
export function getLanguage(): Language {
  return localStorage.getItem(LANGUAGE_STORAGE_KEY) === 'en' ? 'en' : 'zh'
}

export function storeLanguage(language: Language): void {
  localStorage.setItem(LANGUAGE_STORAGE_KEY, language)
}
