/*
 * Shows a list of settings pages beside the chosen page. Clicks in the list, commands and the
 * update button all switch pages through `showPage`, which asks about unsaved changes first;
 * closing asks too. The parent holds whether the dialog is open, while the chosen tab is state
 * here and outlives a close. The component has to stay mounted while closed, because it registers
 * the commands that open it.
 */
import { useId, useState } from 'react'
import { getKeptModelEdits } from '#renderer/components/settings/model/kept-model-edits.ts'
import { useUnsavedChanges } from '#renderer/components/UnsavedChangesProvider/use-unsaved-changes.ts'
import { CloseButton } from '#renderer/components/ui/CloseButton.tsx'
import { DialogFrame } from '#renderer/components/ui/Dialog.tsx'
import { useCommandHandler, useShortcutContextValue } from '#renderer/shortcuts/use-shortcuts.ts'
import { translate } from '#renderer/text/translate.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { APP_VERSION } from '#shared/constants/app-info.ts'
import { LanguageToggle } from './LanguageToggle.tsx'
import { SettingsNavItem } from './SettingsNavItem.tsx'
import { SETTINGS_PAGES, type SettingsPage, type SettingsTab } from './settings-pages.tsx'
import { UpdateButton } from './UpdateButton.tsx'
import { useUpdateHint } from './use-update-hint.ts'
import './system-settings.css'

export const SETTINGS_LAYER_ID = 'system-settings'

export interface SystemSettingsProps {
  isOpen: boolean
  onOpen: () => void
  onClose: () => void
  /** The agent on screen. */
  activeTabId: string
  /** Pairing requests that wait for an answer. */
  pendingPairingCount: number
}

interface SettingsRequest {
  tab?: SettingsTab
}

export function SystemSettingsDialog({
  isOpen,
  onOpen,
  onClose,
  activeTabId,
  pendingPairingCount,
}: SystemSettingsProps) {
  // Some pages follow the language only by being drawn again.
  useLanguage()
  const { confirmLeave } = useUnsavedChanges()
  const runtime = useShortcutContextValue('runtime')
  const pages = SETTINGS_PAGES.filter(({ tab }) => tab !== 'shortcuts' || runtime === 'desktop')
  const findPage = (tab: SettingsTab) => pages.find((page) => page.tab === tab)
  // Edits that outlived an earlier page bring the user back to the models.
  const [tab, setTab] = useState<SettingsTab>(() => (getKeptModelEdits() ? 'model' : 'quickstart'))
  // No page in the list has the tab 'quickstart', so the usual start finds nothing and falls back
  // to the first page, the models.
  const page = findPage(tab) ?? (pages[0] as SettingsPage)
  const update = useUpdateHint()
  const titleId = useId()

  /** Answers false when the user stays with what isn't saved. */
  const showPage = async (next: SettingsPage): Promise<boolean> => {
    // Comparing by identity works although `pages` is built on each render: the filter passes on
    // the same objects from `SETTINGS_PAGES`.
    if (next === page) return true
    // A closed dialog switches without a question. When the user stays, the tab is left as it was.
    if (isOpen && !(await confirmLeave())) return false
    setTab(next.tab)
    if (next.tab === 'version') update.markSeen()
    return true
  }
  const open = async ({ tab = 'quickstart' }: SettingsRequest = {}) => {
    // Outside the desktop, 'shortcuts' becomes 'environment', which has no page either, so the
    // first page opens.
    const wanted = tab === 'shortcuts' && runtime !== 'desktop' ? 'environment' : tab
    if (await showPage(findPage(wanted) ?? (pages[0] as SettingsPage))) onOpen()
  }
  const close = async () => {
    if (await confirmLeave()) onClose()
  }
  const download = async () => {
    // Without a version page there is nothing to switch to, and the download starts at once. With
    // one, a user who stays with unsaved changes also calls off the download.
    const versionPage = findPage('version')
    if (versionPage && !(await showPage(versionPage))) return
    // The page follows the download from its start.
    await new Promise(requestAnimationFrame)
    await update.download()
  }

  useCommandHandler('app.settings.open', { execute: open })
  useCommandHandler('app.shortcuts.open', {
    execute: () => open({ tab: 'shortcuts' }),
    enabled: () => runtime === 'desktop',
  })
  useCommandHandler('mcp.open', {
    execute: () => open({ tab: 'mcp' }),
    // Follows the list of pages: the command is enabled only if an 'mcp' page is in it.
    enabled: () => findPage('mcp') !== undefined,
  })

  // Must come after all hooks: they have to run in the same order on each render, and the commands
  // above are needed while nothing is drawn.
  if (!isOpen) return null
  return (
    <DialogFrame layerId={SETTINGS_LAYER_ID} nameId={titleId} className="system-settings" onClose={close}>
      <nav aria-labelledby={titleId}>
        <h1 id={titleId}>{translate('settings.title')}</h1>
        {pages.map((item) => (
          <SettingsNavItem
            key={item.tab}
            page={item}
            isCurrent={item === page}
            pendingCount={item.tab === 'connectors' ? pendingPairingCount : 0}
            hasNews={item.tab === 'version' && update.isNew}
            onSelect={() => void showPage(item)}
          />
        ))}
        <footer>
          <span className="meta num">v{APP_VERSION}</span>
          <UpdateButton hint={update} onDownload={download} />
          <LanguageToggle />
        </footer>
      </nav>
      <div className="page">
        <CloseButton onClick={close} />
        {page.render({ activeTabId })}
      </div>
    </DialogFrame>
  )
}
