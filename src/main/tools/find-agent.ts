import type { Gateway } from '#main/base/gateway.ts'
import type { AgentTab } from '#types/agent-tab.ts'

/** Models lose or add blanks in names, so only the other characters count. Fails with the names that there are. */
export function findAgentByName(gateway: Gateway, name: string): AgentTab {
  const withoutBlanks = (text: string) => text.replace(/\s+/g, '')
  const tabs = gateway.getAllTabs()
  const tab = tabs.find(({ title }) => withoutBlanks(title) === withoutBlanks(name))
  if (tab) return tab
  const titles = tabs.map(({ title }) => title).join(', ')
  throw new Error(`未找到名为"${name}"的智能体。可用的智能体: ${titles}`)
}
