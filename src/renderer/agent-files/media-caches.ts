import { RetainedLruCache } from './retained-lru-cache.ts'
import { WeightedLruCache } from './weighted-lru-cache.ts'

// They live as long as the page, so that a conversation shown again reads no file again.

const MEBIBYTE = 1024 ** 2
/** A character takes two bytes. */
const getTextWeight = (text: string) => 2 * text.length

/** Images of messages as `data:` addresses. */
export const imageDataCache = new WeightedLruCache<string>({
  maxEntries: 96,
  maxWeight: 64 * MEBIBYTE,
  getWeight: getTextWeight,
})

/** Images among the composer's suggestions as `data:` addresses; empty when one couldn't be read. */
export const mentionThumbnailCache = new WeightedLruCache<string>({
  maxEntries: 128,
  maxWeight: 16 * MEBIBYTE,
  getWeight: (text) => getTextWeight(text) || 1,
})

/** Decoded videos as object addresses. */
export const videoUrlCache = new RetainedLruCache<{ url: string }>({
  maxEntries: 6,
  maxWeight: 256 * MEBIBYTE,
  onEvict: ({ url }) => URL.revokeObjectURL(url),
})

/** Each agent may read other files. */
export function getMediaKey(tabId: string, path: string): string {
  return `${tabId}\0${path}`
}
