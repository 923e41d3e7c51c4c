/*
 * Lets rows of the sidebar be dragged onto each other, and shows beforehand what a drop would do.
 * A source notes the dragged id, each target asks `planDrop` for the outcome while the pointer is
 * over it, and the drop plans once more and carries it out. Joining a group changes only the
 * groups document; a move saves the order of all entries, after taking the agent out of its group
 * if it was in one.
 */
import { type DragEvent, useRef, useState } from 'react'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { dropAgentIntoGroup, removeAgentFromGroups } from './group-changes.ts'
import { findAgent, moveItem, planDrop, type SidebarDrop } from './sidebar-drop.ts'
import type { AgentArrangement } from './use-agent-tab-groups.ts'

/** Nothing outside the sidebar takes what is dragged in it. */
const DRAG_TYPE = 'application/x-korvane-agent'

export interface SidebarDragAndDrop {
  draggedId: string | undefined
  /** What would happen if it were dropped now. */
  drop: SidebarDrop | undefined
  /** Handlers of what can be dragged. */
  getSource: (itemId: string) => DragSource
  /** Handlers of what can be dropped on. */
  getTarget: (itemId: string, nextTabId?: string) => DropTarget
}

interface DragSource {
  draggable: true
  onDragStart: (event: DragEvent) => void
  onDragEnd: () => void
}

interface DropTarget {
  onDragOver: (event: DragEvent) => void
  onDragLeave: (event: DragEvent) => void
  onDrop: (event: DragEvent) => void
}

export function useSidebarDragAndDrop({
  sortedTabItems,
  changeAgentTabGroups,
  saveSidebarOrder,
}: AgentArrangement): SidebarDragAndDrop {
  /** Known at once: a quick drop comes before the state below. */
  const dragged = useRef<string>(undefined)
  const [draggedId, setDraggedId] = useState<string>()
  const [drop, setDrop] = useState<SidebarDrop>()

  // Runs after a drop and again when the drag ends; the second run changes nothing.
  const end = () => {
    dragged.current = undefined
    setDraggedId(undefined)
    setDrop(undefined)
  }
  const getSource = useStableCallback(
    (itemId: string): DragSource => ({
      draggable: true,
      onDragStart(event) {
        // Where one source lies within another, the outer one would otherwise note its own id over
        // this one.
        event.stopPropagation()
        event.dataTransfer.effectAllowed = 'move'
        event.dataTransfer.setData(DRAG_TYPE, itemId)
        // Targets need this while hovering, since browsers reveal the data itself only on drop.
        // The timer below reads it again, so a drag that is already over leaves no row marked.
        dragged.current = itemId
        // The browser first takes its picture of the row, which fades then.
        setTimeout(() => setDraggedId(dragged.current))
      },
      onDragEnd: end,
    }),
  )

  const plan = useStableCallback((itemId: string, nextTabId?: string) => {
    const { current } = dragged
    return current === undefined ? undefined : planDrop(sortedTabItems, current, itemId, nextTabId)
  })
  const carryOut = useStableCallback((drop: SidebarDrop, draggedId: string) => {
    if (drop.type === 'join') {
      const { groupId, tabId, nextTabId } = drop
      void changeAgentTabGroups((document) => dropAgentIntoGroup(document, groupId, tabId, nextTabId))
      return
    }
    const { tab, group } = findAgent(sortedTabItems, draggedId)
    // `sortedTabItems` still shows the agent in its group here. That does no harm to the order:
    // `moveItem` makes a top-level entry for it, and `saveSidebarOrder` skips members of user
    // groups, so the agent gets one number.
    if (tab && group) void changeAgentTabGroups((document) => removeAgentFromGroups(document, tab.id))
    saveSidebarOrder(moveItem(sortedTabItems, draggedId, drop.beforeId))
  })
  const getTarget = useStableCallback(
    (itemId: string, nextTabId?: string): DropTarget => ({
      onDragOver(event) {
        if (!event.dataTransfer.types.includes(DRAG_TYPE)) return
        // Without this the browser would allow no drop here. Stopping the event keeps an enclosing
        // target from replacing the plan for a member with its own.
        event.preventDefault()
        event.stopPropagation()
        const drop = plan(itemId, nextTabId)
        event.dataTransfer.dropEffect = drop ? 'move' : 'none'
        // This event repeats while the pointer rests, and each plan is a new object. Keeping the
        // known one when equal avoids drawing again.
        setDrop((known) => (JSON.stringify(known) === JSON.stringify(drop) ? known : drop))
      },
      onDragLeave({ currentTarget, relatedTarget }) {
        // Moving onto a child isn't leaving. Outside the window `relatedTarget` is null, which
        // counts as leaving.
        if (!currentTarget.contains(relatedTarget as Node | null)) setDrop(undefined)
      },
      onDrop(event) {
        if (!event.dataTransfer.types.includes(DRAG_TYPE)) return
        event.preventDefault()
        event.stopPropagation()
        // Planned afresh, as the `drop` state may lag behind the pointer.
        const drop = plan(itemId, nextTabId)
        if (drop) carryOut(drop, event.dataTransfer.getData(DRAG_TYPE))
        end()
      },
    }),
  )
  return { draggedId, drop, getSource, getTarget }
}
