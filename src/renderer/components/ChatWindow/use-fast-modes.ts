/*
 * Keeps a fast-mode flag by tab, fed by one question for each new tab and by change events.
 * Callers also get the setter, so their own changes land in the same record.
 */
import { type Dispatch, type SetStateAction, useEffect, useRef, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'

type FastModes = Readonly<Record<string, boolean>>

/** Which agents answer without working for it, by tab. */
export function useFastModes(tabs: AgentTab[]): [FastModes, Dispatch<SetStateAction<FastModes>>] {
  const [fastModes, setFastModes] = useState<FastModes>({})
  useEffect(
    () =>
      ApiClient.onTabFastModeChanged(({ tabId, fastMode }) =>
        setFastModes((known) => ({ ...known, [tabId]: fastMode })),
      ),
    [],
  )

  const askedIds = useRef(new Set<string>())
  useEffect(() => {
    const newIds = tabs.map(({ id }) => id).filter((id) => !askedIds.current.has(id))
    if (newIds.length === 0) return
    // Marked before the answer comes, so that a change of `tabs` meanwhile doesn't ask twice. A
    // failed question counts as off and isn't repeated.
    for (const id of newIds) askedIds.current.add(id)
    const ask = async (tabId: string): Promise<[string, boolean]> => {
      const result = await ApiClient.getTabFastMode(tabId).catch(() => undefined)
      return [tabId, result?.success === true && result.fastMode]
    }
    // Known values win over answers, since an event may have come while the question ran: known a
    // true with answers a false, b true gives a true, b true.
    Promise.all(newIds.map(ask)).then(
      (answers) => setFastModes((known) => ({ ...Object.fromEntries(answers), ...known })),
      console.error,
    )
  }, [tabs])
  return [fastModes, setFastModes]
}
