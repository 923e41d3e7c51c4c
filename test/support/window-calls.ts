/*
 * Binds a group of operations to a map instead of a real window, then returns a function that
 * looks up the handler by name and awaits it. A name without handler answers undefined.
 */
import { bindWindow } from '#main/ipc/bind-window.ts'
import type { Group } from '#main/operations/group.ts'
import type { OperationName } from '#types/channels.ts'
import type { OperationInput, WindowAnswer } from '#types/operations.ts'

/** Answers the function through which a page calls these operations. */
export function serveToPage(group: Group) {
  const handlers = new Map<string, (...values: unknown[]) => unknown>()
  bindWindow({ handle: (channel, handler) => handlers.set(channel, handler) }, group)
  return async <Name extends OperationName>(name: Name, input?: Partial<OperationInput<Name>>) =>
    (await handlers.get(name)?.(input)) as WindowAnswer<Name>
}
