/*
 * Holds the theme mode as React state and keeps the document in step with it. The mode and the
 * theme by the hour are separate states; the effective theme is derived from both at each render,
 * and an effect applies it to the root element. A choice goes to the storage and to the state
 * together, so it also holds at the next start.
 */
import { createContext, useLayoutEffect, useMemo, useState } from 'react'
import {
  applyTheme,
  getThemeByHour,
  readThemeMode,
  storeThemeMode,
  type Theme,
  type ThemeMode,
} from './theme-mode.ts'

export interface ThemeModeState {
  mode: ThemeMode
  effectiveTheme: Theme
  setThemeMode: (mode: ThemeMode) => void
}

/** For the settings. Their page that changes the theme is still to come. */
export const ThemeModeContext = createContext<ThemeModeState>({
  mode: 'auto',
  effectiveTheme: 'light',
  // Without a provider a choice has no effect.
  setThemeMode() {},
})

/** For the page's root, which hands it on through `ThemeModeContext`. */
export function useThemeMode(): ThemeModeState {
  const [mode, setMode] = useState(readThemeMode)
  const [themeByHour, setThemeByHour] = useState(() => getThemeByHour())
  const effectiveTheme = mode === 'auto' ? themeByHour : mode

  // A layout effect runs before the browser paints, so the page doesn't flash in the wrong theme.
  useLayoutEffect(() => applyTheme(effectiveTheme), [effectiveTheme])
  useLayoutEffect(() => {
    if (mode !== 'auto') return
    // No timer runs while the mode is fixed, so the hour's theme may be hours old when the user
    // returns to auto.
    setThemeByHour(getThemeByHour())
    // The change can come up to a minute after the hour. Setting the same theme again draws
    // nothing new.
    const timer = setInterval(() => setThemeByHour(getThemeByHour()), 60_000)
    return () => clearInterval(timer)
  }, [mode])

  // The object goes into a context: a new one at each render would redraw all its readers.
  return useMemo(
    () => ({
      mode,
      effectiveTheme,
      setThemeMode(chosen) {
        storeThemeMode(chosen)
        setMode(chosen)
      },
    }),
    [mode, effectiveTheme],
  )
}
