/*
 * Exercises the eviction rules of both caches with limits small enough to trace by hand.
 */
import { expect, it, vi } from 'vitest'
import { RetainedLruCache } from './retained-lru-cache.ts'
import { WeightedLruCache } from './weighted-lru-cache.ts'

it('forgets what was used least recently, by number and by weight', () => {
  const cache = new WeightedLruCache<string>({
    maxEntries: 3,
    maxWeight: 10,
    getWeight: (text) => text.length,
  })
  const keys = () => ['a', 'b', 'c', 'd'].filter((key) => cache.has(key)).join('')
  cache.set('a', '1')
  cache.set('b', '22')
  cache.set('c', '333')
  expect(cache.get('a')).toBe('1')
  cache.set('d', '4')
  expect(keys()).toBe('acd')
  // The order is now c, a, d. Replacing d takes its old weight off first: 3 + 1 + 7 = 11 is over
  // 10, so c goes and 8 remains.
  cache.set('d', '7777777')
  expect(keys()).toBe('ad')
  // A value heavier than the whole limit pushes out the others and then itself.
  cache.set('b', 'x'.repeat(11))
  expect(keys()).toBe('')
})

it('keeps what is in use over the limits, and drops it when its last user is gone', () => {
  const onEvict = vi.fn()
  const cache = new RetainedLruCache<string>({ maxEntries: 1, maxWeight: 10, onEvict })
  expect(cache.setAndAcquire('a', 'first', 1)).toEqual({ value: 'first', inserted: true })
  expect(cache.setAndAcquire('a', 'second', 1)).toEqual({ value: 'first', inserted: false })
  cache.setAndAcquire('b', 'other', 1)
  // Key a was acquired twice, so one release still leaves a user and nothing may be evicted.
  cache.release('a')
  expect(onEvict).not.toHaveBeenCalled()
  cache.release('a')
  expect(onEvict.mock.calls).toEqual([['first']])
  expect(cache.acquire('a')).toBeUndefined()
  cache.release('b')
  expect(cache.peek('b')).toBe('other')
})
