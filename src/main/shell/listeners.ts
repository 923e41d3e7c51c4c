import type { CancelableEvent, Unsubscribe } from './desktop-shell.ts'

/** Those who want to hear of one kind of event. */
export class Listeners<Values extends unknown[] = []> {
  readonly #entries = new Set<{ listener: (...values: Values) => void }>()

  add(listener: (...values: Values) => void): Unsubscribe {
    const entry = { listener }
    this.#entries.add(entry)
    return () => {
      this.#entries.delete(entry)
    }
  }

  call(...values: Values): void {
    for (const { listener } of [...this.#entries]) listener(...values)
  }
}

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
