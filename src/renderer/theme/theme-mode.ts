/**
 * Reads and stores the chosen mode in localStorage, resolves it to a concrete theme, and writes
 * that to the root element's `data-theme`. Nothing is remembered between calls, so a caller that
 * wants to follow the clock has to ask again.
 */
export type ThemeMode = 'auto' | 'light' | 'dark'
export type Theme = 'light' | 'dark'

const THEME_MODE_STORAGE_KEY = 'korvane-theme-mode'
const THEME_DEFAULT_MIGRATED_KEY = 'korvane-theme-default-migrated'

export function readThemeMode(): ThemeMode {
  const stored = localStorage.getItem(THEME_MODE_STORAGE_KEY)
  // The marker limits the reset to the first read. From then on a stored dark counts as a choice
  // and stays.
  if (localStorage.getItem(THEME_DEFAULT_MIGRATED_KEY) !== '1') {
    localStorage.setItem(THEME_DEFAULT_MIGRATED_KEY, '1')
    // Dark was the default once, so it says nothing of what the user wants.
    if (!stored || stored === 'dark') {
      storeThemeMode('auto')
      return 'auto'
    }
  }
  // Unknown text in the storage counts as auto.
  return stored === 'light' || stored === 'dark' ? stored : 'auto'
}

export function storeThemeMode(mode: ThemeMode): void {
  localStorage.setItem(THEME_MODE_STORAGE_KEY, mode)
}

/** Light from 6 to 18 o'clock. */
export function getThemeByHour(hour = new Date().getHours()): Theme {
  return hour >= 6 && hour < 18 ? 'light' : 'dark'
}

export function getTheme(mode: ThemeMode): Theme {
  return mode === 'auto' ? getThemeByHour() : mode
}

export function applyTheme(theme: Theme): void {
  document.documentElement.dataset.theme = theme
}
