import { DEFAULT_AGENT_NAME, FORMER_AGENT_NAME } from '#shared/constants/agents.ts'

/** Nothing for an empty name and for the default name of older versions. */
export function withoutFormerName(name: string | null | undefined): string | undefined {
  return name && name !== FORMER_AGENT_NAME ? name : undefined
}

/**
 * Older versions numbered unnamed tabs after the default agent name or after the name that all agents shared. The
 * number of such a title, with the blanks before it.
 */
function findNumber(title: string, sharedName: string): string | undefined {
  const number = /(?<!\s)\s+\d+$/.exec(title)?.[0]
  if (!number) return undefined
  const name = title.slice(0, -number.length)
  const isShared = name !== '' && name === sharedName.trim() && sharedName !== DEFAULT_AGENT_NAME
  return isShared || name.toLowerCase() === FORMER_AGENT_NAME ? number : undefined
}

/** The title in its present form, for a tab whose title came from an older version's default. */
export function migrateLegacyInheritedTitle(title: string, legacyBaseName: string): string {
  if (!withoutFormerName(title)) return DEFAULT_AGENT_NAME
  const number = findNumber(title, legacyBaseName)
  return number ? DEFAULT_AGENT_NAME + number : title
}

export function isLegacyInheritedTitle(title: string, legacyBaseName: string): boolean {
  return title.toLowerCase() === FORMER_AGENT_NAME || findNumber(title, legacyBaseName) !== undefined
}
