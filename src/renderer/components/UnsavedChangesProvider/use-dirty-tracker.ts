import { useCallback, useMemo, useState } from 'react'

interface DirtyTracker<Value> {
  /** The value differs from the one that was last marked clean. */
  isDirty: boolean
  markClean: (value: Value) => void
}

export function useDirtyTracker<Value>(value: Value): DirtyTracker<Value> {
  const [clean, setClean] = useState<{ text: string | undefined }>()
  const isDirty = useMemo(() => {
    if (!clean) return false
    const text = serialise(value)
    return text === undefined || text !== clean.text
  }, [clean, value])
  const markClean = useCallback((value: Value) => setClean({ text: serialise(value) }), [])
  return { isDirty, markClean }
}

/** Undefined for a value that can't be written as JSON, which counts as changed. */
function serialise(value: unknown): string | undefined {
  try {
    return JSON.stringify(value) ?? ''
  } catch (error) {
    console.warn('[useDirtyTracker] 序列化失败，按有修改处理:', error)
    return undefined
  }
}
