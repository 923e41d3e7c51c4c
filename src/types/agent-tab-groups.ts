/** The user's groups of agents in the sidebar: the app setting `agent_tab_groups`. */
export interface AgentTabGroups {
  version: 1
  groups: AgentTabGroup[]
  /** Ids of user groups and keys of connector groups. */
  expandedGroupKeys: string[]
}

export interface AgentTabGroup {
  id: string
  name: string
  /** The members in their order. Ids of closed tabs may remain. */
  tabIds: string[]
  /** The place among the sidebar's top-level entries; may be a fraction. */
  sortOrder: number
  /** Made through the Agent API, which may delete only such groups. */
  apiCreated?: boolean
}
