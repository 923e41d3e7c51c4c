import type { UpdateInfo } from '#renderer/client/api-client.ts'
import { Listeners } from '#shared/utils/listeners.ts'

let latest: UpdateInfo | undefined
const listeners = new Listeners<[info: UpdateInfo]>()

/** Tells of a newer version of Korvane. */
export function publishUpdateInfo(info: UpdateInfo): void {
  latest = info
  listeners.call(info)
}

export function getUpdateInfo(): UpdateInfo | undefined {
  return latest
}

/** Answers the function that ends the subscription. */
export function subscribeUpdateInfo(listener: (info: UpdateInfo) => void): () => void {
  return listeners.add(listener)
}
