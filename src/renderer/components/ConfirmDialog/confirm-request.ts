import type { ReactNode } from 'react'

export interface ConfirmRequest {
  title?: string
  /** Its dangerous parts carry the class `confirm-danger-text`. */
  message: ReactNode
  /** What follows can't be undone, or widens what an agent may do. */
  danger?: boolean
  /** There is nothing to decide: the user only has to see it. */
  isNotice?: boolean
  saveLabel?: string
  confirmLabel?: string
  cancelLabel?: string
}

export type ConfirmChoice = 'save' | 'discard' | 'cancel'

/** What `useConfirm` answers. A text is a request with that message. Resolves true only for the confirm button. */
export type Confirm = (request: ConfirmRequest | string) => Promise<boolean>

/** What `useConfirmWithChoice` answers. The confirm button means `discard`. */
export type ConfirmWithChoice = (request: ConfirmRequest) => Promise<ConfirmChoice>
