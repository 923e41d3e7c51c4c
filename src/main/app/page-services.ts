import path from 'node:path'
import { LocalFile } from '#main/base/local-file.ts'
import { expandHomePath } from '#main/base/paths.ts'
import { stopAgentPackages } from '#main/operations/agent-packages.ts'
import { EDIT_COMMANDS } from '#main/shell/desktop-shell.ts'
import { openAllowedFile } from '#main/utils/path-security.ts'
import type { DesktopContext } from './desktop.ts'

/** What a page can't do by itself, and only one in the desktop's window can ask for. */
export function registerPageServices({ shell, getMainWindow }: DesktopContext): void {
  shell.handle('page:edit', async (requested) => {
    const command = EDIT_COMMANDS.find((name) => name === requested)
    if (command) await getMainWindow()?.edit(command)
  })
  shell.handle('page:read-image', (address) => getMainWindow()?.readImage(String(address)))
  shell.handle('page:stop-agent-packages', stopAgentPackages)
  // The page plays it where it lies: a video would be too long for an answer.
  shell.handle('page:open-video', async (given, tabId) => {
    const video = path.resolve(expandHomePath(String(given)))
    await using _checked = await openAllowedFile(video, String(tabId))
    return new LocalFile(video)
  })
}
