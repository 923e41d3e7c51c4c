import { createSlot } from '#main/base/slot.ts'
import type { EventName } from '#types/channels.ts'
import type { EventPayload } from '#types/event-payloads.ts'
import { type EventReceiver, safeSend } from './window-events.ts'

/** The one way by which the host tells the page what happened. */
export class PageEvents {
  /** Without one nobody listens, and events are dropped. */
  window: EventReceiver | undefined

  constructor(window?: EventReceiver) {
    this.window = window
  }

  /** False when no page got the event. */
  send<Name extends EventName>(name: Name, payload: EventPayload<Name>): boolean {
    if (!this.window || this.window.isDestroyed()) return false
    return safeSend(this.window, name, payload)
  }
}

const slot = createSlot<PageEvents>('page events')

/** Made at start-up; the gateway and everything else in the host share it. */
export const getPageEvents = slot.get
export const setPageEvents = slot.set
