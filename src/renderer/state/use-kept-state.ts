import { useCallback, useSyncExternalStore } from 'react'
import { getKeptState, setKeptState, subscribeToKeptState } from './kept-state.ts'

/**
 * State that outlives the page, which ends whenever its window is hidden: drafts, attachments, scroll places, open
 * panels. Names are the program's own, such as `draft:<tab id>`; values are plain data. Undefined forgets the value.
 */
export function useKeptState<Value>(
  name: string,
  initial: Value,
): [value: Value, setValue: (value: Value | undefined) => void] {
  const kept = useSyncExternalStore(subscribeToKeptState, () => getKeptState(name))
  const setValue = useCallback((value: Value | undefined) => setKeptState(name, value), [name])
  return [kept === undefined ? initial : (kept as Value), setValue]
}
