import { useEffect, useMemo, useState } from 'react'
import { type AgentTab, isCustomerServiceTab } from '#renderer/state/agent-tab.ts'
import { useLatest } from '#renderer/state/use-latest.ts'

/** Milliseconds in which stored conversations come in, whose messages aren't new. */
const START_DELAY = 3000

type Counts = Readonly<Record<string, number>>

/** How many messages of customers the user hasn't seen, by tab. */
export function useCustomerUnreadCounts(tabs: AgentTab[], activeTabId: string): Counts {
  const counts = useMemo(() => countCustomerMessages(tabs), [tabs])
  const latestCounts = useLatest(counts)
  const [stored, setStored] = useState<Counts>()
  useEffect(() => {
    const timer = setTimeout(() => setStored(latestCounts.current), START_DELAY)
    return () => clearTimeout(timer)
  }, [latestCounts])

  const seen = stored && updateSeenCounts(stored, counts, activeTabId)
  if (seen !== stored) setStored(seen)
  return useMemo(
    () =>
      Object.fromEntries(
        Object.entries(seen ? counts : {}).map(([tabId, count]) => [tabId, count - (seen?.[tabId] ?? 0)]),
      ),
    [seen, counts],
  )
}

function countCustomerMessages(tabs: AgentTab[]): Counts {
  return Object.fromEntries(
    tabs.filter(isCustomerServiceTab).map(({ id, userMessageCount }) => [id, userMessageCount ?? 0]),
  )
}

/** What was deleted can't be new any more. Answers the same record when nothing was seen or deleted. */
export function updateSeenCounts(seen: Counts, counts: Counts, activeTabId: string): Counts {
  const changes = Object.entries(counts).filter(
    ([tabId, count]) => (tabId === activeTabId && seen[tabId] !== count) || (seen[tabId] ?? 0) > count,
  )
  return changes.length > 0 ? { ...seen, ...Object.fromEntries(changes) } : seen
}
