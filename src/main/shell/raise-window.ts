import type { ShellWindow } from './desktop-shell.ts'

/** Puts the window before the user, wherever it was. */
export async function raiseWindow(window: ShellWindow): Promise<void> {
  // First: only this notices a browser that hangs.
  await window.show()
  if (window.isMinimized()) await window.restore()
  await window.focus()
}
