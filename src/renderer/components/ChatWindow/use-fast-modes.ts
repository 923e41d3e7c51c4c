import { type Dispatch, type SetStateAction, useEffect, useState } from 'react'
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

  const unknownIds = tabs.map(({ id }) => id).filter((id) => fastModes[id] === undefined)
  const request = unknownIds.join(' ')
  useEffect(() => {
    if (!request) return
    let isWanted = true
    const ask = async (tabId: string): Promise<[string, boolean]> => {
      const result = await ApiClient.getTabFastMode(tabId).catch(() => undefined)
      return [tabId, result?.success === true && result.fastMode]
    }
    Promise.all(request.split(' ').map(ask)).then((answers) => {
      if (isWanted) setFastModes((known) => ({ ...Object.fromEntries(answers), ...known }))
    }, console.error)
    return () => {
      isWanted = false
    }
  }, [request])
  return [fastModes, setFastModes]
}
