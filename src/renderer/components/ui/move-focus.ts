import type { KeyboardEvent } from 'react'

const MOVES: Record<string, (index: number, count: number) => number> = {
  ArrowDown: (index, count) => (index + 1) % count,
  ArrowUp: (index, count) => (index <= 0 ? count : index) - 1,
  Home: () => 0,
  End: (_, count) => count - 1,
}

/** The key handler of a list of buttons: arrows, Home and End move the focus among them. */
export function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const move = MOVES[event.key]
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')]
  if (!move || buttons.length === 0) return
  event.preventDefault()
  event.stopPropagation()
  const next = buttons[move(buttons.indexOf(document.activeElement as HTMLElement), buttons.length)]
  next?.focus()
  next?.scrollIntoView({ block: 'nearest' })
}
