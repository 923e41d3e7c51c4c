/*
 * Tells whether full access can be offered, whether a tab has it, and changes it. The state is
 * read from the host once per tab and then kept up to date by the host's tab updates.
 */
import { useEffect, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { isDesktopMode } from '#renderer/client/host.ts'

interface FullAccess {
  /** False where nobody can be given full access: in a container. */
  isOffered: boolean
  /** Undefined until it is known. */
  fullAccess: boolean | undefined
  /** Answers whether the host has taken it over. */
  changeFullAccess: (fullAccess: boolean) => Promise<boolean>
}

/** Whether a tab's agent may use all folders. */
export function useFullAccess(tabId: string): FullAccess {
  // The value is stored with its tab, so right after a switch the old tab's value reads as
  // undefined rather than as the new tab's.
  const [known, setKnown] = useState<{ tabId: string; fullAccess: boolean }>()
  // Outside the desktop this starts as false, until the configuration has been read; if that
  // fails, the choice is offered.
  const [isOffered, setIsOffered] = useState(isDesktopMode)

  useEffect(() => {
    if (isDesktopMode()) return
    ApiClient.getConfig().then(
      ({ isDocker }) => setIsOffered(!isDocker),
      () => setIsOffered(true),
    )
  }, [])

  useEffect(() => {
    // Cleared on cleanup, so a late answer for an earlier tab is dropped.
    let isCurrent = true
    const show = (fullAccess: boolean) => isCurrent && setKnown({ tabId, fullAccess })
    // A refused or failed read shows the boundary, not full access.
    ApiClient.getTabSecurityBoundary(tabId).then(
      (answer) => show(answer.success && answer.fullAccess),
      (error) => {
        console.error('The security boundary was not read:', error)
        show(false)
      },
    )
    const end = ApiClient.onTabUpdated((update) => {
      if (update.tabId === tabId && update.fullAccess !== undefined) show(update.fullAccess)
    })
    return () => {
      isCurrent = false
      end()
    }
  }, [tabId])

  return {
    isOffered,
    fullAccess: known?.tabId === tabId ? known.fullAccess : undefined,
    async changeFullAccess(fullAccess) {
      // Changes the state only while it still belongs to the tab of this call.
      const show = (fullAccess: boolean) =>
        setKnown((known) => (known?.tabId === tabId ? { tabId, fullAccess } : known))
      // Shown before the host answers, and turned back if it refuses.
      show(fullAccess)
      const isChanged = await ApiClient.setTabFullAccess(tabId, fullAccess).then(
        ({ success }) => success,
        () => false,
      )
      if (!isChanged) show(!fullAccess)
      return isChanged
    },
  }
}
