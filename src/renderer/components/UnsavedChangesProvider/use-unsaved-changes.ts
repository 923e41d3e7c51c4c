import { createContext, useContext, useEffect } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'
import type { EditedPage, UnsavedChanges } from './unsaved-changes.ts'

/** Outside a provider nothing is guarded, and leaving is always allowed. */
export const UnsavedChangesContext = createContext<UnsavedChanges>({
  register: () => () => {},
  hasUnsavedChanges: () => false,
  confirmLeave: async () => true,
})

export function useUnsavedChanges(): UnsavedChanges {
  return useContext(UnsavedChangesContext)
}

/** Guards the changes of a page while it is shown. */
export function useRegisterUnsavedChanges(id: string, isDirty: boolean, save?: EditedPage['save']): void {
  const { register } = useUnsavedChanges()
  const latest = useLatest({ isDirty, save })
  useEffect(
    () =>
      register(id, {
        isDirty: () => latest.current.isDirty,
        save: latest.current.save && (async () => latest.current.save?.()),
      }),
    [register, id, latest],
  )
}
