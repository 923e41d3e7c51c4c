import { type KeyboardEvent, useState } from 'react'
import { useOutsidePress } from '#renderer/components/ui/use-outside-press.ts'

/** A list above the composer, which follows what is being written. The focus stays in the text. */
export interface SuggestionList<Item> {
  isVisible: boolean
  query: string
  items: readonly Item[]
  isLoading: boolean
  selectedIndex: number
  setSelectedIndex: (index: number) => void
  /** It stays closed until something else is asked for. */
  close: () => void
  choose: (item: Item) => void
  /** Answers whether the key was meant for the list. */
  handleKey: (event: KeyboardEvent) => boolean
}

interface SuggestionListOptions<Item> {
  /** What the list is open for; it is closed without one. */
  subject: string | number | undefined
  query: string
  items: readonly Item[]
  isLoading?: boolean
  /** Enter or Tab, or a press. */
  onChoose: (item: Item, key?: string) => void
}

export function useSuggestionList<Item>({
  subject,
  query,
  items,
  isLoading = false,
  onChoose,
}: SuggestionListOptions<Item>): SuggestionList<Item> {
  const [dismissed, setDismissed] = useState<string | number>()
  if (dismissed !== undefined && dismissed !== subject) setDismissed(undefined)
  const isVisible = subject !== undefined && subject !== dismissed

  const [selection, setSelection] = useState({ subject, query, index: 0 })
  const isSameSelection = selection.subject === subject && selection.query === query
  const selectedIndex = isSameSelection ? Math.min(selection.index, Math.max(items.length - 1, 0)) : 0
  const setSelectedIndex = (index: number) => setSelection({ subject, query, index })

  const close = () => setDismissed(subject)
  useOutsidePress(
    isVisible,
    (target) => target.closest('.suggestion-menu, .composer > .text') !== null,
    close,
  )

  const handleKey = (event: KeyboardEvent): boolean => {
    const { key } = event
    const step = { ArrowDown: 1, ArrowUp: -1 }[key]
    const isOwnKey = step !== undefined || key === 'Enter' || key === 'Tab' || key === 'Escape'
    if (!isVisible || !isOwnKey || (key !== 'Escape' && items.length === 0 && !isLoading)) return false
    event.preventDefault()
    event.stopPropagation()
    const item = items[selectedIndex]
    if (key === 'Escape') close()
    else if (step) setSelectedIndex((selectedIndex + step + items.length) % Math.max(items.length, 1))
    else if (item !== undefined) onChoose(item, key)
    return true
  }
  return {
    isVisible,
    query,
    items,
    isLoading,
    selectedIndex,
    setSelectedIndex,
    close,
    choose: onChoose,
    handleKey,
  }
}
