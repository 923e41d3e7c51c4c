/*
 * Moves agents into a group from either side: several agents are chosen for a given group, or one
 * group for a given agent. Both cases are turned into the same list of options with a name and a
 * note, so searching, choosing and drawing are shared, and only the choice itself differs between
 * check boxes and radio buttons. On submit the choice is turned back into a group and a list of
 * tab ids, the user confirms if agents would leave other groups, and the arrangement carries out
 * the move.
 */
import { Search } from 'lucide-react'
import { useState } from 'react'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { findAgentGroupOf } from '#renderer/components/chat/sidebar/group-changes.ts'
import type { AgentArrangement } from '#renderer/components/chat/sidebar/use-agent-tab-groups.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Empty } from '#renderer/components/ui/Empty.tsx'
import { type AgentTab, isGroupableTab } from '#renderer/state/agent-tab.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import type { AgentTabGroup } from '#types/agent-tab-groups.ts'
import { CheckRow } from './CheckRow.tsx'
import { SettingDialog } from './SettingDialog.tsx'
import { toggleEntry } from './toggle-entry.ts'

/**
 * `addAgents` and `moveAgent` share the keys that the dialog reads from either of them, so it can
 * pick one set and use it without asking for the case again.
 */
const TEXTS = {
  zh: {
    search: '搜索名称',
    moving: '移动中...',
    confirmTitle: '移动到分组',
    // The count covers only the agents that would leave another group, not all that were chosen.
    confirm: (count: number, name: string) =>
      `所选智能体中有 ${count} 个已在其他分组。移动到「${name}」后将从原分组移出，是否继续？`,
    done: (count: number, name: string) => `已将 ${count} 个智能体放入「${name}」`,
    addAgents: {
      title: '放入智能体',
      explanation: (name: string) => `选择要放入「${name}」的智能体，可多选。`,
      label: '选择智能体',
      selectAll: '全选 / 取消当前筛选',
      ungrouped: '未分组',
      noMatch: '没有匹配的智能体',
      none: '暂无可移动的智能体',
      submit: (count: number) => `放入 (${count})`,
    },
    moveAgent: {
      title: '移动到分组',
      explanation: (name: string) => `为「${name}」选择一个目标分组。`,
      label: '选择分组',
      members: (count: number) => `${count} 个智能体`,
      noMatch: '没有匹配的分组',
      none: '暂无其他可用分组，请先创建分组',
      // Takes no count, because a single group is chosen here. The caller passes one all the same,
      // and it is ignored.
      submit: () => '移动',
    },
  },
  en: {
    search: 'Search by name',
    moving: 'Moving...',
    confirmTitle: 'Move to Group',
    confirm: (count: number, name: string) =>
      `${count} selected agents belong to other groups. Move them to “${name}” and remove them from their previous groups?`,
    done: (count: number, name: string) => `Moved ${count} agents to “${name}”`,
    addAgents: {
      title: 'Add Agents to Group',
      explanation: (name: string) => `Select agents to add to “${name}”. Multiple selections are supported.`,
      label: 'Select Agents',
      selectAll: 'Select / deselect filtered agents',
      ungrouped: 'Ungrouped',
      noMatch: 'No matching agents available',
      none: 'No matching agents available',
      submit: (count: number) => `Add (${count})`,
    },
    moveAgent: {
      title: 'Move to Group',
      explanation: (name: string) => `Choose a target group for “${name}”.`,
      label: 'Select Group',
      members: (count: number) => `${count} agents`,
      noMatch: 'No matching groups. Create a group first if needed.',
      none: 'No matching groups. Create a group first if needed.',
      submit: () => 'Move',
    },
  },
}

/** In pixels. */
const ROW_HEIGHT = 52

interface AgentGroupMoveDialogProps {
  /** The group that agents are chosen for, or the agent that a group is chosen for. */
  subject: { group: AgentTabGroup } | { tab: AgentTab }
  tabs: readonly AgentTab[]
  arrangement: AgentArrangement
  onClose: () => void
}

/**
 * A row of the list: an agent when agents are added, a group when one agent is moved.
 */
interface Option {
  id: string
  name: string
  /**
   * For an agent the name of its present group, for a group the number of its agents.
   */
  note: string
}

export function AgentGroupMoveDialog({ subject, tabs, arrangement, onClose }: AgentGroupMoveDialogProps) {
  const allTexts = TEXTS[useLanguage()]
  const confirm = useConfirm()
  const { agentTabGroups, moveAgentsToGroup } = arrangement
  const [search, setSearch] = useState('')
  // Ids of options. It may still hold ids that are no longer offered, so read `chosenIds` for what
  // will be moved.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())

  // Tells the two kinds of subject apart by the key they carry, and also narrows the type of
  // `subject` wherever it is tested.
  const isAdding = 'group' in subject
  const texts = isAdding ? allTexts.addAgents : allTexts.moveAgent
  const getGroupOf = (tabId: string) => findAgentGroupOf(agentTabGroups, tabId)
  // Agents already in the group, and the group the agent is already in, are left out, so each
  // option is a real move. Sorting is harmless to the stored groups, because `filter` has made a
  // new array.
  const options: Option[] = isAdding
    ? tabs
        .filter((tab) => isGroupableTab(tab) && !subject.group.tabIds.includes(tab.id))
        .map(({ id, title }) => ({
          id,
          name: title,
          note: getGroupOf(id)?.name ?? allTexts.addAgents.ungrouped,
        }))
    : agentTabGroups.groups
        .filter(({ tabIds }) => !tabIds.includes(subject.tab.id))
        .sort((a, b) => a.sortOrder - b.sortOrder)
        .map(({ id, name, tabIds }) => ({ id, name, note: allTexts.moveAgent.members(tabIds.length) }))
  // An empty search is contained in each name and so shows all options.
  const filter = search.trim().toLocaleLowerCase()
  const shown = options.filter(({ name }) => name.toLocaleLowerCase().includes(filter))
  // Follows the order of the options, not that of the clicks. Choices hidden by the search are
  // included, so the number on the submit button can exceed the checked rows in view.
  const chosenIds = options.map(({ id }) => id).filter((id) => chosen.has(id))

  const selectAll = () => {
    const shownIds = shown.map(({ id }) => id)
    const others = chosenIds.filter((id) => !shownIds.includes(id))
    // Touches only the rows in view. With a chosen and the search showing b and c, the first click
    // gives a, b, c and the second leaves a. If only some of the shown rows are chosen, the click
    // chooses the rest.
    setChosen(new Set(shownIds.every((id) => chosen.has(id)) ? others : [...others, ...shownIds]))
  }
  // Answers true once the agents were moved, and false when there was no group or the user
  // declined.
  const move = async () => {
    // With radio buttons `chosen` holds one id at most, so the first is the choice. The group is
    // missing if nothing is chosen or it has meanwhile gone.
    const group = isAdding ? subject.group : agentTabGroups.groups.find(({ id }) => id === chosenIds[0])
    if (!group) return false
    const tabIds = isAdding ? chosenIds : [subject.tab.id]
    // The target's own agents were never offered, so any group found here is a different one. Of
    // three agents with one ungrouped, 2 are counted; for a single agent the count is 0 or 1.
    const movedCount = tabIds.filter((id) => getGroupOf(id)).length
    // The question is asked only when an agent would lose its present group; ungrouped agents move
    // at once.
    const isWanted =
      movedCount === 0 ||
      (await confirm({ title: allTexts.confirmTitle, message: allTexts.confirm(movedCount, group.name) }))
    if (!isWanted) return false
    // Awaited before the toast, so that a move that throws isn't announced as done.
    await moveAgentsToGroup(tabIds, group.id)
    showToast('success', allTexts.done(tabIds.length, group.name))
    return true
  }
  return (
    <SettingDialog
      layerId="agent-group-move-dialog"
      title={texts.title}
      width={500}
      className="tall"
      submitLabel={texts.submit(chosenIds.length)}
      savingLabel={allTexts.moving}
      canSubmit={chosenIds.length > 0}
      onSubmit={move}
      onClose={onClose}
    >
      <p>{texts.explanation(isAdding ? subject.group.name : subject.tab.title)}</p>
      <div className="input">
        <Icon icon={Search} small />
        <input
          // biome-ignore lint/a11y/noAutofocus: names are found fastest by typing.
          autoFocus
          aria-label={allTexts.search}
          placeholder={allTexts.search}
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
      </div>
      {/* Room for all, so that nothing moves while the user searches. */}
      <fieldset
        className="choices"
        aria-label={texts.label}
        style={{ flexBasis: Math.max(options.length + 1, 3) * ROW_HEIGHT }}
      >
        {isAdding && shown.length > 0 && (
          <button type="button" className="btn quiet sm" onClick={selectAll}>
            {allTexts.addAgents.selectAll}
          </button>
        )}
        {shown.map(({ id, name, note }) => (
          <CheckRow
            key={id}
            radioGroup={isAdding ? undefined : 'group'}
            checked={chosen.has(id)}
            onChange={() => setChosen(isAdding ? toggleEntry(chosen, id) : new Set([id]))}
            note={note}
          >
            {name}
          </CheckRow>
        ))}
        {shown.length === 0 && <Empty title={filter ? texts.noMatch : texts.none} />}
      </fieldset>
    </SettingDialog>
  )
}
