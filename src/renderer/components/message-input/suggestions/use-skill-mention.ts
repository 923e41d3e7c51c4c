/*
 * Offers installed skills for the text behind a `$` or `¥`. An open mention makes `loadSkills`
 * fetch the skills and, where restricted, the tab's whitelist; the result is cleaned, sorted and
 * then filtered here by name or description.
 */
import { ApiClient } from '#renderer/client/api-client.ts'
import { useLoaded } from '#renderer/state/use-loaded.ts'
import { detectSkillMentionQuery } from './mention-tokens.ts'
import { type SuggestionList, useSuggestionList } from './use-suggestion-list.ts'
import { type Writing, writeToken } from './writing.ts'

export interface SkillItem {
  name: string
  description: string
}

/** `isRestricted` where agents may use only skills that the user has allowed them. */
export function useSkillMention(
  writing: Writing,
  isBlocked: boolean,
  isRestricted: boolean,
): SuggestionList<SkillItem> {
  const { tabId, text, caret } = writing
  const mention = isBlocked || caret === undefined ? undefined : detectSkillMentionQuery(text, caret)
  const isOpen = mention !== undefined && !/\s/.test(mention.query)
  // The position is part of the key, so a sign at another place counts as another load, while
  // typing on behind the same sign doesn't.
  const skills = useLoaded(isOpen ? `${tabId}:${mention.position}` : undefined, () =>
    loadSkills(tabId, isRestricted),
  )

  const query = mention?.query ?? ''
  const wanted = query.toLowerCase()
  const items = (skills ?? []).filter(
    ({ name, description }) =>
      name.toLowerCase().includes(wanted) || description.toLowerCase().includes(wanted),
  )
  return useSuggestionList({
    subject: isOpen ? mention.position : undefined,
    query,
    items,
    isLoading: !skills,
    // The token carries `$` even when `¥` opened the list, because `findMentionRanges` knows only
    // `$`.
    onChoose: ({ name }) => mention && writeToken(writing, mention, `$${name}$`),
  })
}

const { compare } = new Intl.Collator('en', { sensitivity: 'base', numeric: true })

async function loadSkills(tabId: string, isRestricted: boolean): Promise<SkillItem[]> {
  try {
    const [answer, allowed] = await Promise.all([
      ApiClient.skillManager({ action: 'list' }),
      isRestricted ? loadWhitelist(tabId) : undefined,
    ])
    const skills = answer.success && Array.isArray(answer.skills) ? answer.skills.flatMap(toSkillItem) : []
    // Without a restriction `allowed` is undefined and every skill stays. An empty whitelist is
    // different: it lets none through.
    return skills
      .filter(({ name }) => allowed?.includes(name) ?? true)
      .sort((a, b) => compare(a.name, b.name))
  } catch (error) {
    console.error('The installed skills were not read:', error)
    return []
  }
}

/**
 * A failed request counts as an empty whitelist, so a restricted agent is offered nothing rather
 * than everything. Catching it here also keeps `Promise.all` from rejecting.
 */
async function loadWhitelist(tabId: string): Promise<string[]> {
  const answer = await ApiClient.getTabSkillWhitelist(tabId).catch(() => undefined)
  return answer?.success ? answer.whitelist : []
}

/** Nothing for a skill that can't be used. */
function toSkillItem(skill: Record<string, unknown>): SkillItem[] {
  const name = typeof skill.name === 'string' ? skill.name.trim() : ''
  // Only an explicit `false` disables a skill; one without the field is kept. The empty array
  // makes `flatMap` drop the entry.
  if (!name || skill.enabled === false || skill.invalid === true) return []
  return [{ name, description: typeof skill.description === 'string' ? skill.description : '' }]
}
