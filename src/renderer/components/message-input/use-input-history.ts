import { type KeyboardEvent, useEffect, useRef } from 'react'
import type { TextEdit } from '#renderer/state/text-edit.ts'
import { useKeptState } from '#renderer/state/use-kept-state.ts'

/** Nobody goes back further. */
const MAX_ENTRIES = 100

interface InputHistory {
  /** Also ends the way through the earlier texts. */
  record(text: string): void
  /** What the field shows after the key; nothing when the key only moves the caret. */
  navigate(event: KeyboardEvent<HTMLTextAreaElement>): TextEdit | undefined
  endNavigation(): void
}

/** The texts sent to one agent, oldest first, to be fetched back with the arrow keys. */
export function useInputHistory(tabId: string): InputHistory {
  const [entries, setEntries] = useKeptState<string[]>(`sent-texts:${tabId}`, [])
  const position = useRef<{ index: number; unsentText: string }>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another agent's texts begin at their end.
  useEffect(() => {
    position.current = undefined
  }, [tabId])

  return {
    record(text) {
      position.current = undefined
      if (text.startsWith('/')) return
      setEntries([...entries.filter((entry) => entry !== text), text].slice(-MAX_ENTRIES))
    },
    navigate({ key, shiftKey, ctrlKey, altKey, metaKey, currentTarget }) {
      if (shiftKey || ctrlKey || altKey || metaKey) return
      const { value, selectionStart, selectionEnd } = currentTarget
      const current = position.current
      if (key === 'ArrowUp' && selectionStart === 0 && entries.length > 0) {
        const index = current ? Math.max(current.index - 1, 0) : entries.length - 1
        position.current = { index, unsentText: current?.unsentText ?? value }
        return { content: entries[index]!, caret: 0 }
      }
      // Going up has left the caret at the start.
      const isAtEnd = selectionStart === value.length || selectionEnd === 0
      if (key !== 'ArrowDown' || !current || !isAtEnd) return
      const next = entries[current.index + 1]
      position.current = next === undefined ? undefined : { ...current, index: current.index + 1 }
      const content = next ?? current.unsentText
      return { content, caret: content.length }
    },
    endNavigation() {
      position.current = undefined
    },
  }
}
