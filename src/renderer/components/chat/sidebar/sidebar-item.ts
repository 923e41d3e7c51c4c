import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { AgentTabGroup } from '#types/agent-tab-groups.ts'

/** One top-level entry of the sidebar. */
export type SidebarItem =
  | { type: 'normal'; tab: AgentTab }
  /** `tabs` holds the members that are shown. */
  | { type: 'user-group'; group: AgentTabGroup; tabs: AgentTab[] }
  | { type: 'connector-group'; key: string; tabs: AgentTab[] }
