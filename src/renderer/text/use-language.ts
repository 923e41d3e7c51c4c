import { useSyncExternalStore } from 'react'
import { onPageEvent } from '#renderer/state/page-events.ts'
import { Listeners } from '#shared/utils/listeners.ts'
import { getLanguage, type Language } from './language.ts'

/** Thousands in a long conversation, for which the window's own list of listeners is too slow. */
const listeners = new Listeners()
onPageEvent('korvane-lang-change', () => listeners.call())
const subscribe = (listener: () => void) => listeners.add(listener)

/** The page's language. The component is drawn again when the user chooses another one. */
export function useLanguage(): Language {
  return useSyncExternalStore(subscribe, getLanguage)
}
