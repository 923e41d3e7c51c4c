import type { ReactElement } from 'react'

export interface TooltipProps {
  /** Each line feed starts a new line. */
  content: string
  /** One element that takes pointer and focus handlers; its own stay in force. */
  children: ReactElement
  /** Milliseconds under the pointer before the tooltip shows: 200 unless given. */
  delay?: number
  /** Show it only when the element's text is cut off. */
  onlyWhenOverflow?: boolean
  /** What the element's context menu acts on. The tooltip stays away while that menu is open. */
  contextMenuKey?: string
}
