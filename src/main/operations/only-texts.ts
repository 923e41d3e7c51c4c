/** Fails for anything but texts, before any of it is stored. */
export function onlyTexts(values: string[] | null | undefined): string[] | null {
  if (values == null) return null
  if (!Array.isArray(values) || !values.every((value) => typeof value === 'string')) {
    throw new TypeError('A list of texts is needed')
  }
  return values
}
