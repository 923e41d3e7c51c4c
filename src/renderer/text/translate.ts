import { getLanguage, type Language } from './language.ts'
import { PAGE_TEXTS } from './page-texts.ts'

export type TextParameters = Readonly<Record<string, string | number>>

/** The text of a key in the page's language. */
export function translate(key: string, parameters?: TextParameters): string {
  return translateFor(key, getLanguage(), parameters)
}

/** Fills each `{name}` from the parameters. A key without a text comes back as it is. */
export function translateFor(key: string, language: Language, parameters: TextParameters = {}): string {
  const texts = (PAGE_TEXTS as Record<string, Record<Language, string>>)[key]
  let text = texts?.[language] || texts?.zh || key
  for (const [name, value] of Object.entries(parameters)) text = text.replace(`{${name}}`, () => `${value}`)
  return text
}
