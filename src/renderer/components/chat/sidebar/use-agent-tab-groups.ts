/*
 * Joins the open agents with the stored groups into the sidebar's entries, and offers what
 * rearranges them. The groups live in a store made once per mounted hook; its document and the
 * tabs together give the sorted entries, and these give the flat list that the shortcut commands
 * step through. Changes go to the store as functions from one document to the next, and the new
 * document comes back through the subscription. The order of single agents and connector chats is
 * kept apart from the groups, with the tabs.
 */
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import type { ChatWindowProps } from '#renderer/components/ChatWindow/chat-window-props.ts'
import { useCommandHandler } from '#renderer/shortcuts/use-shortcuts.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { MAX_TABS } from '#shared/constants/app-info.ts'
import type { AgentTabGroups } from '#types/agent-tab-groups.ts'
import { AgentGroupsStore, type GroupsChange } from './agent-groups-store.ts'
import {
  addAgentGroup,
  expandGroup,
  findAgentGroupOf,
  insertAgentIntoGroup,
  moveAgentsIntoGroup,
  sortAgentGroups,
} from './group-changes.ts'
import { scrollToRow } from './scroll-to-row.ts'
import { buildSidebarItems, flattenSidebarAgents, type SidebarItem } from './sidebar-items.ts'

/** How the agents are arranged, and what rearranges them. It stays the same object until something changed. */
export interface AgentArrangement {
  agentTabGroups: AgentTabGroups
  sortedTabItems: SidebarItem[]
  changeAgentTabGroups: (change: GroupsChange) => Promise<void>
  /**
   * Needs no input: the name is numbered and the place is right above the main agent.
   */
  handleAddAgentGroup: () => void
  /** Fails with a text for the user. */
  moveAgentsToGroup: (tabIds: readonly string[], groupId: string) => Promise<void>
  /** Selects an agent that was chosen elsewhere, and shows it in the sidebar. */
  revealAgent: (tabId: string) => void
  /** Takes all top-level entries in their new order. */
  saveSidebarOrder: (items: readonly SidebarItem[]) => void
}

type AgentTabGroupsOptions = Pick<
  ChatWindowProps,
  'tabs' | 'activeTabId' | 'onTabClick' | 'onTabCreate' | 'onTabReorder'
>

export function useAgentTabGroups({
  tabs,
  activeTabId,
  onTabClick,
  onTabCreate,
  onTabReorder,
}: AgentTabGroupsOptions): AgentArrangement {
  const isChinese = useLanguage() === 'zh'
  const [store] = useState(() => new AgentGroupsStore())
  const agentTabGroups = useSyncExternalStore(store.subscribe, store.getDocument)
  // Depends on `groups` alone: expanding or collapsing makes a new document with the same `groups`
  // array, so the entries aren't built again.
  const sortedTabItems = useMemo(
    () => buildSidebarItems(tabs, agentTabGroups.groups),
    [tabs, agentTabGroups.groups],
  )

  useEffect(
    () =>
      ApiClient.onTabUpdated(({ groupsUpdated }) => {
        if (groupsUpdated) void store.load()
      }),
    [store],
  )
  // Agents that come or go may have changed their groups.
  const tabIds = useMemo(
    () =>
      tabs
        .map(({ id }) => id)
        .sort()
        .join('|'),
    [tabs],
  )
  // Set only once there are agents, so that a first load without any doesn't use up the one scroll
  // to the active agent.
  const isFirstShown = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again for other agents.
  useEffect(() => {
    void store.load().then(() => {
      if (isFirstShown.current || !tabIds) return
      isFirstShown.current = true
      // The agent that the window opens with may lie far down.
      void scrollToRow(activeTabId)
    })
  }, [store, tabIds])

  const agents = useMemo(() => flattenSidebarAgents(sortedTabItems), [sortedTabItems])
  const select = (tabId: string) => {
    onTabClick(tabId)
    void scrollToRow(tabId)
  }
  const step = (distance: number) => ({
    enabled: () => agents.length > 1,
    execute: () => {
      // An active agent that isn't listed counts as the first one.
      const index = Math.max(
        agents.findIndex(({ id }) => id === activeTabId),
        0,
      )
      // Wraps at both ends. With 3 agents, going on from index 2 gives 3 % 3 = 0; going back from
      // 0 gives -1, which `at` reads as the last.
      select(agents.at((index + distance) % agents.length)!.id)
    },
  })
  useCommandHandler('agent.next', step(1))
  useCommandHandler('agent.previous', step(-1))
  useCommandHandler<[{ slot: number }]>('agent.openSlot', {
    // Slots count from 1. This check is also what allows the `!` below.
    enabled: ({ slot }) => agents[slot - 1] !== undefined,
    execute: ({ slot }) => select(agents[slot - 1]!.id),
  })
  useCommandHandler('agent.create', {
    enabled: () => tabs.length < MAX_TABS,
    execute: async () => {
      const group = findAgentGroupOf(store.getDocument(), activeTabId)
      const tab = await onTabCreate()
      if (!tab) return
      if (group) {
        // The new agent stands right after the active one. If that has left the group meanwhile,
        // it stands first.
        void store.change((document) => insertAgentIntoGroup(document, group.id, tab.id, activeTabId))
      }
      await scrollToRow(tab.id)
    },
  })

  const revealAgent = useStableCallback((tabId: string) => {
    // Selecting alone doesn't expand a group, so a member of a collapsed one needs this first.
    const group = findAgentGroupOf(store.getDocument(), tabId)
    if (group) void store.change((document) => expandGroup(document, group.id))
    select(tabId)
  })
  const saveSidebarOrder = useStableCallback((items: readonly SidebarItem[]) => {
    // All entries share one scale, their index, though it is saved in two places. For agent a, a
    // connector group of p and q, and user group g, the tabs get a 0, p 1, q 1 and the groups
    // document gets g 2. Members of user groups get no number here, as their order is that of the
    // group's `tabIds`.
    const tabOrders = items.flatMap((item, sortOrder) => {
      if (item.type === 'user-group') return []
      return (item.type === 'normal' ? [item.tab] : item.tabs).map(({ id }) => ({ id, sortOrder }))
    })
    if (tabOrders.length > 0) {
      ApiClient.saveTabSortOrder(tabOrders).catch(console.error)
      // Told at once, without waiting for the save, whose failure is only logged.
      onTabReorder(tabOrders)
    }
    const places = new Map<string, number>()
    for (const [place, item] of items.entries()) {
      if (item.type === 'user-group') places.set(item.group.id, place)
    }
    void store.change((document) => sortAgentGroups(document, places))
  })
  const handleAddAgentGroup = useStableCallback(() => {
    const mainItem = sortedTabItems.find((item) => item.type === 'normal' && item.tab.id === MAIN_TAB_ID)
    const mainPlace = (mainItem?.type === 'normal' && mainItem.tab.sortOrder) || 0
    const id = `group-${Date.now()}`
    const namePrefix = isChinese ? '新建分组 ' : 'New Group '
    // Half a step puts the group between whole places: with the main agent at 3 it gets 2.5, after
    // an entry at 2. Without a stored place for the main agent it gets -0.5. The next
    // `saveSidebarOrder` turns this into a whole number.
    void store.change((document) => addAgentGroup(document, id, namePrefix, mainPlace - 0.5))
    void scrollToRow(id)
  })
  // Hands the promise back, so that the caller receives the error text thrown by
  // `moveAgentsIntoGroup`.
  const moveAgentsToGroup = useStableCallback((tabIds: readonly string[], groupId: string) =>
    store.changeWhenSaved((document) => moveAgentsIntoGroup(document, tabs, tabIds, groupId)),
  )

  return useMemo(
    () => ({
      agentTabGroups,
      sortedTabItems,
      changeAgentTabGroups: (change) => store.change(change),
      handleAddAgentGroup,
      moveAgentsToGroup,
      revealAgent,
      saveSidebarOrder,
    }),
    [
      agentTabGroups,
      sortedTabItems,
      store,
      handleAddAgentGroup,
      moveAgentsToGroup,
      revealAgent,
      saveSidebarOrder,
    ],
  )
}
