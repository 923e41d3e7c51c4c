import { createContext, useContext } from 'react'
import type { Confirm, ConfirmWithChoice } from './confirm-request.ts'

/** Without a `ConfirmProvider` nobody can be asked, so nothing is confirmed. */
export const ConfirmContext = createContext<{ confirm: Confirm; confirmWithChoice: ConfirmWithChoice }>({
  confirm: async () => false,
  confirmWithChoice: async () => 'cancel',
})

/** Asks the user and waits for the answer. */
export function useConfirm(): Confirm {
  return useContext(ConfirmContext).confirm
}

export function useConfirmWithChoice(): ConfirmWithChoice {
  return useContext(ConfirmContext).confirmWithChoice
}
