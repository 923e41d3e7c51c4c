import type { ShellWindow } from '#main/shell/desktop-shell.ts'
import { sendToWindow } from '#main/utils/window-events.ts'
import type { EventName } from '#types/channels.ts'
import type { EventPayload } from '#types/event-payloads.ts'

/** The one way by which the Gateway, its managers and the operations reach the page. */
export class PageEvents {
  window?: ShellWindow

  /** False when no window could take the event. */
  send<Name extends EventName>(name: Name, data?: EventPayload<Name>): boolean {
    return sendToWindow(this.window, name, data)
  }
}
