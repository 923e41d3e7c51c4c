/*
 * Starts the page: applies the theme, waits for the kept state and only then draws the app inside
 * its providers. The error boundary lies outside the providers, so that a failure while drawing
 * them shows `PageFailure` as well.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import './styles/index.css'
import { App } from './App.tsx'
import { ConfirmProvider } from './components/ConfirmDialog/ConfirmProvider.tsx'
import { DesktopContextMenu } from './components/DesktopContextMenu/DesktopContextMenu.tsx'
import { ErrorBoundary } from './components/ui/ErrorBoundary.tsx'
import { PageFailure } from './PageFailure.tsx'
import { ShortcutProvider } from './shortcuts/ShortcutProvider.tsx'
import { loadKeptState } from './state/kept-state.ts'
import { applyTheme, getTheme, readThemeMode } from './theme/theme-mode.ts'

applyTheme(getTheme(readThemeMode()))
// A failed load is logged and the page is drawn all the same.
await loadKeptState().catch(console.error)
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <ErrorBoundary fallback={<PageFailure />}>
      <ShortcutProvider runtime="desktop">
        <ConfirmProvider>
          <App />
          <DesktopContextMenu />
        </ConfirmProvider>
      </ShortcutProvider>
    </ErrorBoundary>
  </StrictMode>,
)
