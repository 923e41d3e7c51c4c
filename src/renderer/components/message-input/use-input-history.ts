import { type KeyboardEvent, useEffect, useRef } from 'react'
import type { TextEdit } from '#renderer/state/text-edit.ts'

/** By tab, oldest first. They are as private as the conversation and end with the page. */
const sentTexts = new Map<string, string[]>()

interface InputHistory {
  /** Also ends the way through the earlier texts. */
  record(text: string): void
  /** What the field shows after the key; nothing when the key only moves the caret. */
  navigate(event: KeyboardEvent<HTMLTextAreaElement>): TextEdit | undefined
  endNavigation(): void
}

/** Fetches back with the arrow keys what was sent to one agent. */
export function useInputHistory(tabId: string): InputHistory {
  const position = useRef<{ index: number; unsentText: string }>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another agent's texts begin at their end.
  useEffect(() => {
    position.current = undefined
  }, [tabId])

  return {
    record(text) {
      position.current = undefined
      if (text.startsWith('/')) return
      const others = (sentTexts.get(tabId) ?? []).filter((entry) => entry !== text)
      sentTexts.set(tabId, [...others, text])
    },
    navigate({ key, shiftKey, ctrlKey, altKey, metaKey, currentTarget }) {
      if (shiftKey || ctrlKey || altKey || metaKey) return
      const { value, selectionStart, selectionEnd } = currentTarget
      const entries = sentTexts.get(tabId) ?? []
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
