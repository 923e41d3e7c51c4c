import { OPERATIONS } from '#types/channels.ts'
import type { Group } from './group.ts'

/** The families of subsystems that aren't built yet. Whoever builds one takes its line out. */
const UNAVAILABLE_FAMILIES: Record<string, string> = {
  'knowledge-base:': '知识库',
  'mcp:': 'MCP',
}

/** Stands for what isn't built yet. */
export function failUnavailable(feature: string): never {
  throw new Error(`${feature}功能尚未提供`)
}

/** They answer so until then. The MCP operations say `ok` where the others say `success`. */
export const unavailableOperations: Group = Object.fromEntries(
  Object.values(OPERATIONS).flatMap((name) => {
    const family = Object.keys(UNAVAILABLE_FAMILIES).find((prefix) => name.startsWith(prefix))
    if (!family) return []
    const answer = { success: false, ok: false, error: `${UNAVAILABLE_FAMILIES[family]}功能尚未提供` }
    return [[name, () => answer]]
  }),
)
