import { configOperations } from '#main/operations/config.ts'
import type { GroupContext } from '#main/operations/group.ts'
import type { DesktopShell } from '#main/shell/desktop-shell.ts'
import { bindWindow } from './bind-window.ts'

export function registerConfigIpcHandlers(shell: Pick<DesktopShell, 'handle'>, context: GroupContext): void {
  bindWindow(shell, configOperations(context))
}
