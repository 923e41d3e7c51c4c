import type { KeyboardEvent } from 'react'

const MOVES: Record<string, (index: number, count: number) => number> = {
  ArrowDown: (index, count) => (index + 1) % count,
  ArrowUp: (index, count) => (index <= 0 ? count : index) - 1,
  Home: () => 0,
  End: (_, count) => count - 1,
}

/** The key handler of a list: arrows, Home and End move the focus among its buttons, or what else is selected. */
export function moveFocus(event: KeyboardEvent<HTMLElement>, selector = 'button:enabled'): void {
  const move = MOVES[event.key]
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>(selector)]
  if (!move || entries.length === 0) return
  event.preventDefault()
  event.stopPropagation()
  const next = entries[move(entries.indexOf(document.activeElement as HTMLElement), entries.length)]
  next?.focus()
  next?.scrollIntoView({ block: 'nearest' })
}
