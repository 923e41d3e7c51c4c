import { SENSITIVE_FILE_PATTERNS } from '#main/base/sensitive-files.ts'

/** The first of the protected databases that a text names. */
export function findDatabaseName(text: string): string | undefined {
  const lowerCased = text.toLowerCase()
  return SENSITIVE_FILE_PATTERNS.find((name) => lowerCased.includes(name))
}

/** The same for what a call of `write` or `edit` would write: a script that names a database would read it. */
export function findWrittenDatabaseName({ content, edits }: Record<string, unknown>): string | undefined {
  const newTexts = Array.isArray(edits) ? edits.map((edit) => edit?.newText) : []
  return findDatabaseName([content, ...newTexts].join('\n'))
}
