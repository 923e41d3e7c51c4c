/*
 * Finds the agent name being written at the caret and offers the agents whose titles contain it.
 * The sorting code is loaded once a mention opens; choosing an agent hands its token to
 * `writeToken`.
 */
import { useMemo } from 'react'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { useLoaded } from '#renderer/state/use-loaded.ts'
import { detectAgentMentionQuery } from './mention-tokens.ts'
import { type SuggestionList, useSuggestionList } from './use-suggestion-list.ts'
import { type Writing, writeToken } from './writing.ts'

export function useAgentMention(
  writing: Writing,
  agents: AgentTab[],
  titles: readonly string[],
): SuggestionList<AgentTab> {
  const { text, caret } = writing
  const mention = useMemo(
    () => (caret === undefined ? undefined : detectAgentMentionQuery(text, caret, titles)),
    [text, caret, titles],
  )

  // Its dictionary is large, and most messages name no agent.
  const sort = useLoaded(mention && 'pinyin', async () => (await import('./pinyin-order.ts')).sortByPinyin)
  const isOpen = mention !== undefined
  // Depends on whether a mention is open, not on the mention itself, so further typing doesn't
  // sort again. Until the sorter has arrived the agents keep their given order.
  const sorted = useMemo(() => (isOpen && sort ? sort(agents) : agents), [isOpen, sort, agents])

  const query = mention?.query ?? ''
  const wanted = query.trim().toLowerCase()
  const items = sorted.filter(({ title }) => title.toLowerCase().includes(wanted))
  // Somebody who writes on after `#` doesn't mean an agent.
  const isMeant = items.length > 0 || !/\s/.test(query)
  return useSuggestionList({
    subject: isMeant ? mention?.position : undefined,
    query,
    items,
    // A sign at both ends is the form that `findAgentTokenRanges` recognises.
    onChoose: ({ title }) => mention && writeToken(writing, mention, `#${title}#`),
  })
}
