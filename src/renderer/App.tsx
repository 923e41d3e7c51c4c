/*
 * Draws the page from the workbench's store and connects it with the host, the shortcuts and the
 * stored appearance. The workbench is created once; its store then drives each redraw, and its
 * actions go to the chat window as props. The settings dialog's open state is kept here, apart
 * from the store.
 */
import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { ApiClient } from './client/api-client.ts'
import { ChatWindow } from './components/ChatWindow/ChatWindow.tsx'
import { useConfirm } from './components/ConfirmDialog/use-confirm.ts'
import { SystemSettings } from './components/SystemSettings/SystemSettings.tsx'
import { getKeptModelEdits } from './components/settings/model/kept-model-edits.ts'
import { createWorkbench } from './create-workbench.tsx'
import { useCommandExecutor, useCommandHandler, useShortcutContext } from './shortcuts/use-shortcuts.ts'
import { onPageEvent } from './state/page-events.ts'
import { followHost } from './state/workbench/follow-host.ts'
import { getActiveTab } from './state/workbench/workbench-store.ts'
import { getLanguage } from './text/language.ts'
import { ThemeModeContext, useThemeMode } from './theme/use-theme-mode.ts'
import { GlobalToastHost } from './toast/GlobalToastHost.tsx'

/** The root of the page: everything that it shows of the agents comes from one store. */
export function App() {
  const theme = useThemeMode()
  const confirm = useConfirm()
  const commands = useCommandExecutor()
  // The settings start open if model edits were kept, so that the user finds them again.
  const [areSettingsOpen, setAreSettingsOpen] = useState(() => getKeptModelEdits() !== undefined)
  const openSettings = useCallback(() => setAreSettingsOpen(true), [])
  const closeSettings = useCallback(() => setAreSettingsOpen(false), [])
  // The initializer makes one workbench for the life of the component. A plain call would build a
  // new store at each render and lose the state. It also means that the workbench holds on to the
  // first `confirm` and `commands` it was given.
  const [{ store, tabs, frames, actions, stopGeneration }] = useState(() =>
    createWorkbench(confirm, commands),
  )
  // Both functions are passed without their object, so they must work without `this`. `getState`
  // must return the same object until something changes, or React would render without end.
  const state = useSyncExternalStore(store.subscribe, store.getState)
  const { activeTabId, clearedTabIds, messages, isHistoryLoaded, pendingPairingCount } = state
  const activeTab = getActiveTab(state)
  // The comparison with true also covers the case that there is no active tab.
  const isGenerating = activeTab?.isLoading === true
  const isLocked = activeTab?.isLocked === true

  useEffect(() => {
    // Applied once on mount, then again whenever the page announces a new language. The returned
    // function ends the subscription.
    applyStoredAppearance()
    return onPageEvent('korvane-lang-change', applyStoredAppearance)
  }, [])
  // What `followHost` returns is the effect's cleanup. The three dependencies come from the one
  // workbench and don't change.
  useEffect(() => followHost(store, tabs, frames), [store, tabs, frames])
  useShortcutContext(
    { isGenerating, currentAgentLocked: isLocked },
    { isGenerating: false, currentAgentLocked: false },
  )
  // The command is enabled just while the active tab is generating.
  useCommandHandler('chat.stop', { execute: stopGeneration, enabled: () => isGenerating })

  return (
    <ThemeModeContext value={theme}>
      <ChatWindow
        {...actions}
        tabs={state.tabs}
        activeTabId={activeTabId}
        messages={messages}
        isLoading={isGenerating}
        isLocked={isLocked}
        isHistoryLoaded={isHistoryLoaded}
        suppressWelcome={clearedTabIds.has(activeTabId)}
        pendingPairingCount={pendingPairingCount}
      />
      <SystemSettings
        isOpen={areSettingsOpen}
        onOpen={openSettings}
        onClose={closeSettings}
        activeTabId={activeTabId}
        pendingPairingCount={pendingPairingCount}
      />
      <GlobalToastHost />
    </ThemeModeContext>
  )
}

/**
 * Copies font size and language from storage to the root element. Whoever changes the language
 * must store it before sending the event, since it is read afresh here. Without a stored font size
 * the attribute stays as it is. A failed save to the host is logged and doesn't undo the change on
 * the page.
 */
function applyStoredAppearance(): void {
  const { dataset } = document.documentElement
  const fontSize = localStorage.getItem('korvane-font-size')
  if (fontSize) dataset.fontSize = fontSize
  const language = getLanguage()
  dataset.lang = language
  document.documentElement.lang = language === 'en' ? 'en' : 'zh-CN'
  // The host chooses its texts by this setting; without it they stay in the language they had.
  ApiClient.saveAppSetting('language', language).catch(console.error)
}
