import { vi } from 'vitest'

/**
 * Lets every `sleep` end at once, or after `duration`, and lists how long each was to last. `vi.restoreAllMocks` ends
 * that.
 */
export function skipWaits(duration = 0): number[] {
  const waits: number[] = []
  const { setTimeout } = globalThis
  const start = (callback: () => void, delay?: number) => {
    // Only `sleep` hands over the resolver of a promise. The HTTP client's own timers must not run fast.
    if (!String(callback).includes('[native code]')) return setTimeout(callback, delay)
    waits.push(delay ?? 0)
    return setTimeout(callback, duration)
  }
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(start as typeof setTimeout)
  return waits
}
