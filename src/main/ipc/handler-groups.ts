import { settingOperations } from '#main/operations/settings.ts'
import type { DesktopShell } from '#main/shell/desktop-shell.ts'
import { bindWindow } from './bind-window.ts'

/** Serves all that the page may call. Called once, before there is a window. */
export function registerWindowOperations(shell: DesktopShell): void {
  registerConfigIpcHandlers(shell)
}

export function registerConfigIpcHandlers(shell: Pick<DesktopShell, 'handle'>): void {
  bindWindow(shell, settingOperations)
}
