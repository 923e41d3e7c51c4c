import { getPageState, savePageState } from '#main/database/page-state.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { DesktopShell } from '#main/shell/desktop-shell.ts'

/** Drafts and the like outlive their page in the host: a killed browser loses what it stored in the last minute. */
export function registerPageState(shell: Pick<DesktopShell, 'handle'>): void {
  shell.handle('page-state:load', () => getPageState(SystemConfigStore.getInstance().getDb()))
  shell.handle('page-state:save', (entries) => {
    savePageState(SystemConfigStore.getInstance().getDb(), checkEntries(entries))
  })
}

function checkEntries(input: unknown): Record<string, string | null> {
  const values = typeof input === 'object' && input !== null ? Object.values(input) : [undefined]
  if (values.some((value) => typeof value !== 'string' && value !== null)) {
    throw new TypeError('Page state consists of texts')
  }
  return input as Record<string, string | null>
}
