import { type AgentTab, isConnectorTab } from '#renderer/state/agent-tab.ts'

const RECENT_COUNT = 10

/** The agents used last, newest first. Chats with people outside aren't among them. */
export function findRecentAgents(tabs: readonly AgentTab[]): AgentTab[] {
  return tabs
    .filter((tab) => !isConnectorTab(tab))
    .sort((a, b) => (b.lastActiveAt || b.createdAt) - (a.lastActiveAt || a.createdAt))
    .slice(0, RECENT_COUNT)
}
