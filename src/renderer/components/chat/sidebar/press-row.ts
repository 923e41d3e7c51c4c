import type { KeyboardEvent } from 'react'

/** The keys of a row. It can't be a button, as it may hold one. */
export function pressRow(event: KeyboardEvent<HTMLElement>): void {
  if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
  event.preventDefault()
  event.currentTarget.click()
}
