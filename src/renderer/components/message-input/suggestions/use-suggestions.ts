/*
 * Runs the four suggestion lists over the same writing and joins them into one object for the
 * composer. The agent list is worked out first, and its visibility goes into the skill list. The
 * visibility of both goes into the at list as isBlocked, so the order of the hook calls can't be
 * changed freely.
 */
import { type KeyboardEvent, useMemo } from 'react'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { OrderedAttachment } from '#renderer/state/attachment-tokens.ts'
import { useAgentMention } from './use-agent-mention.ts'
import { useAtMention } from './use-at-mention.ts'
import { useSkillMention } from './use-skill-mention.ts'
import { useSlashCommands } from './use-slash-commands.ts'
import type { Writing } from './writing.ts'

export interface SuggestionSources {
  tabs: readonly AgentTab[]
  attachments: readonly OrderedAttachment[]
  /** Attaches the file and writes its token over the range. */
  addFileReference: (path: string, name: string, start: number, end: number) => void
  isCustomerService: boolean
  runCommand: (name: string) => Promise<void>
}

export type Suggestions = ReturnType<typeof useSuggestions>

/** The lists above the composer. At most one of them is open. */
export function useSuggestions(writing: Writing, sources: SuggestionSources) {
  const { tabs, isCustomerService } = sources
  // A title of spaces trims to an empty string, so such a tab is left out like an untitled one.
  // The memo keeps the same array until tabs changes; without it agentTitles would be rebuilt on
  // each render too.
  const agents = useMemo(() => tabs.filter(({ title, apiCreated }) => title.trim() && !apiCreated), [tabs])
  const agentTitles = useMemo(() => agents.map(({ title }) => title), [agents])

  const agentMention = useAgentMention(writing, agents, agentTitles)
  const skillMention = useSkillMention(writing, agentMention.isVisible, isCustomerService)
  const isBlocked = agentMention.isVisible || skillMention.isVisible
  const atMention = useAtMention(writing, { ...sources, isBlocked, agentTitles })
  const slashCommands = useSlashCommands(writing, isCustomerService, sources.runCommand)
  // The order counts: find and some both stop at the first match, so an earlier list wins, and a
  // key it has taken doesn't reach the later ones.
  const lists = [agentMention, skillMention, atMention, slashCommands]
  return {
    agentTitles,
    agentMention,
    skillMention,
    atMention,
    slashCommands,
    open: lists.find(({ isVisible }) => isVisible),
    /** Answers whether the key was meant for a list. */
    handleKey: (event: KeyboardEvent) => lists.some((list) => list.handleKey(event)),
  }
}
