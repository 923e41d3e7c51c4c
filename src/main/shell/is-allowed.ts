import type { Listeners } from '#shared/utils/listeners.ts'
import type { CancelableEvent } from './desktop-shell.ts'

/** True when no listener cancelled what the event announces. */
export function isAllowed(listeners: Listeners<[CancelableEvent]>): boolean {
  let allowed = true
  listeners.call({
    preventDefault: () => {
      allowed = false
    },
  })
  return allowed
}
