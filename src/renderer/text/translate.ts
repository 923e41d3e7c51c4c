import { getLanguage, type Language } from './language.ts'
import { PAGE_TEXTS } from './page-texts.ts'

export type TextParameters = Readonly<Record<string, string | number>>

/** The text of a key in the page's language. */
export function translate(key: string, parameters?: TextParameters): string {
  return translateFor(key, getLanguage(), parameters)
}

/** A key without a text comes back as it is. */
export function translateFor(key: string, language: Language, parameters?: TextParameters): string {
  const texts = (PAGE_TEXTS as Record<string, Record<Language, string>>)[key]
  return fillText(texts?.[language] || texts?.zh || key, parameters)
}

/** Puts the parameters in the place of each `{name}`. */
export function fillText(text: string, parameters: TextParameters = {}): string {
  return Object.entries(parameters).reduce(
    (filled, [name, value]) => filled.replace(`{${name}}`, () => `${value}`),
    text,
  )
}
