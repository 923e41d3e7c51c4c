import type { AgentTab, AgentTabSummary } from '#types/agent-tab.ts'

export function toAgentTabSummary(tab: AgentTab): AgentTabSummary {
  const { messages } = tab
  const userMessageCount =
    tab.userMessageCount ??
    (Array.isArray(messages) ? messages.filter((message) => message.role === 'user').length : 0)
  return { ...tab, messages: [], messagesLoaded: false, userMessageCount }
}
