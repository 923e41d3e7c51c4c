import { useEffect, useState } from 'react'
import { useLatest } from './use-latest.ts'

/** What was loaded for a key, or nothing until it has come. Without a key nothing is loaded. */
export function useLoaded<Value>(key: string | undefined, load: () => Promise<Value>): Value | undefined {
  const [loaded, setLoaded] = useState<{ key: string; value: Value }>()
  const latest = useLatest(load)
  useEffect(() => {
    if (key === undefined) return
    let isCurrent = true
    latest.current().then((value) => {
      if (isCurrent) setLoaded({ key, value })
    }, console.error)
    return () => {
      isCurrent = false
    }
  }, [key, latest])
  return loaded?.key === key ? loaded?.value : undefined
}
