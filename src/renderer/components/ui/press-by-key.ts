import type { KeyboardEvent } from 'react'

/** The keys of what acts like a button but can't be one, as it may hold others. */
export function pressByKey(event: KeyboardEvent<HTMLElement>): void {
  if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
  event.preventDefault()
  event.currentTarget.click()
}
