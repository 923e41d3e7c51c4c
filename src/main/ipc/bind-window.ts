import type { Group, HandlerContext } from '#main/operations/group.ts'
import type { DesktopShell } from '#main/shell/desktop-shell.ts'
import { registerIpcHandler } from '#main/utils/ipc-handlers.ts'
import { legacyEnvelopeMethods } from '#transports/contracts/legacy-envelope.ts'
import type { OperationName } from '#types/channels.ts'

const windowCall: HandlerContext = { source: 'desktop', admin: true, messageSource: 'desktop' }

/** Serves the group's operations to the window, each on the channel of its name. */
export function bindWindow(shell: Pick<DesktopShell, 'handle'>, group: Group): void {
  const operations = Object.entries(group) as [
    OperationName,
    (input: never, context: HandlerContext) => unknown,
  ][]
  for (const [name, execute] of operations) {
    // The bodies get what the page sent, unchecked.
    const handler = (input: unknown) => execute((input ?? {}) as never, windowCall)
    if (legacyEnvelopeMethods.has(name)) registerIpcHandler(shell, name, handler)
    else shell.handle(name, handler)
  }
}
