import { type ReactNode, useState } from 'react'
import { useConfirmWithChoice } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { createUnsavedChanges } from './unsaved-changes.ts'
import { UnsavedChangesContext } from './use-unsaved-changes.ts'

/** Keeps users from losing what they have typed but not saved. */
export function UnsavedChangesProvider({ children }: { children: ReactNode }) {
  const ask = useConfirmWithChoice()
  const [unsavedChanges] = useState(() => createUnsavedChanges(ask))
  return <UnsavedChangesContext value={unsavedChanges}>{children}</UnsavedChangesContext>
}
