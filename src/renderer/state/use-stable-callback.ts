import { useCallback } from 'react'
import { useLatest } from './use-latest.ts'

/** One function for the component's whole life, which does what was given at the last drawing. */
export function useStableCallback<Values extends unknown[], Result>(
  callback: (...values: Values) => Result,
): (...values: Values) => Result {
  const latest = useLatest(callback)
  return useCallback((...values: Values) => latest.current(...values), [latest])
}
