import { EDIT_COMMANDS } from '#main/shell/desktop-shell.ts'
import type { DesktopContext } from './desktop.ts'

/** What the page's menu for images, selected text and fields can't do by itself. */
export function registerPageMenu({ shell, getMainWindow }: DesktopContext): void {
  shell.handle('page:edit', async (requested) => {
    const command = EDIT_COMMANDS.find((name) => name === requested)
    if (command) await getMainWindow()?.edit(command)
  })
  shell.handle('page:read-image', (address) => getMainWindow()?.readImage(String(address)))
}
