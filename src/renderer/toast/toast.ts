import { Listeners } from '#shared/utils/listeners.ts'

/** The last two tell of messages from customers: one that nobody answers yet, one that the agent answers. */
export type ToastKind = 'success' | 'error' | 'loading' | 'wecom-direct' | 'wecom-agent'

export interface ToastOptions {
  /** A later toast with the same id takes the place of this one. */
  id?: string
  /** Milliseconds; 3000 unless given. */
  duration?: number
  /** It stays until it is replaced or dismissed. */
  persistent?: boolean
  onClick?: () => void
}

export interface Toast extends ToastOptions {
  type: ToastKind
  text: string
}

export type ToastRecord = Toast | { id: string; dismiss: true }

const toasts = new Listeners<[record: ToastRecord]>()

/** Tells shortly what came of something that the user did. */
export function showToast(type: ToastKind, text: string, options: ToastOptions = {}): void {
  toasts.call({ type, text, ...options })
}

export function dismissToast(id: string): void {
  toasts.call({ id, dismiss: true })
}

/** Answers the function that ends the subscription. */
export function subscribeToasts(listener: (record: ToastRecord) => void): () => void {
  return toasts.add(listener)
}
