import { useSyncExternalStore } from 'react'
import { onPageEvent } from '#renderer/state/page-events.ts'
import { getLanguage, type Language } from './language.ts'

const subscribe = (listener: () => void) => onPageEvent('korvane-lang-change', listener)

/** The page's language. The component is drawn again when the user chooses another one. */
export function useLanguage(): Language {
  return useSyncExternalStore(subscribe, getLanguage)
}
