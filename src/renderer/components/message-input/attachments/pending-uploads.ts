import { useSyncExternalStore } from 'react'
import { Listeners } from '#shared/utils/listeners.ts'

const counts = new Map<string, number>()
const listeners = new Listeners()

/** True while files of the tab are still on their way to the host. */
export function useIsUploading(tabId: string): boolean {
  return useSyncExternalStore(subscribe, () => (counts.get(tabId) ?? 0) > 0)
}

export async function trackUpload<Value>(tabId: string, upload: Promise<Value>): Promise<Value> {
  count(tabId, 1)
  try {
    return await upload
  } finally {
    count(tabId, -1)
  }
}

const subscribe = (listener: () => void) => listeners.add(listener)

function count(tabId: string, change: number): void {
  counts.set(tabId, (counts.get(tabId) ?? 0) + change)
  listeners.call()
}
