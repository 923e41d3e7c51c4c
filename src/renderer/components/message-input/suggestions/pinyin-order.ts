/*
 * Sorts titled entries by the toneless pinyin of their titles, in a new array.
 */
import { pinyin } from 'pinyin-pro'

const { compare } = new Intl.Collator('en', { sensitivity: 'base', numeric: true })

/** Chinese titles stand where their sound belongs in the alphabet. */
export function sortByPinyin<Entry extends { title: string }>(entries: readonly Entry[]): Entry[] {
  // Keys are made once per entry, ahead of the comparisons. Digits count as numbers: `a2` precedes
  // `a10`.
  return entries
    .map((entry) => ({ entry, key: toSortKey(entry.title) }))
    .sort((a, b) => compare(a.key, b.key))
    .map(({ entry }) => entry)
}

function toSortKey(title: string): string {
  return pinyin(title, { toneType: 'none', type: 'array' }).join('').toLowerCase()
}
