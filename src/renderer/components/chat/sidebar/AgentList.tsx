/*
 * Draws the given tabs as one flat list in their given order and keeps no state of its own. The
 * active tab, the unread counts and the finished tasks come in as props and are matched to each
 * row by tab id, while clicks go back through the callbacks.
 */
import { Plus, X } from 'lucide-react'
import { AgentGlyph, MainAgentGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import './agent-list.css'

/**
 * Both languages need the same keys, as the list reads whichever set the current language names.
 */
const TEXTS = {
  zh: { agents: '智能体', add: '添加智能体', close: '关闭', done: '任务已完成，待查看' },
  en: { agents: 'Agents', add: 'Add agent', close: 'Close', done: 'Task completed, ready to view' },
}

interface AgentListProps {
  tabs: AgentTab[]
  activeTabId: string
  unreadCounts: Readonly<Record<string, number>>
  taskCompletionUnreadTabIds: ReadonlySet<string>
  onTabClick: (tabId: string) => void
  onTabClose: (tabId: string) => void
  onTabCreate: () => void
}

/** Stands for the sidebar, which is being built: all agents in one plain list. */
export function AgentList(props: AgentListProps) {
  const texts = TEXTS[useLanguage()]
  return (
    <nav className="agent-list" aria-label={texts.agents} data-shortcut-scope="sidebar">
      <h2>
        <span className="grow">{texts.agents}</span>
        <IconButton icon={Plus} small label={texts.add} onClick={props.onTabCreate} />
      </h2>
      {props.tabs.map((tab) => {
        // A tab without an entry has nothing unread and gets no badge. A count of 99 is shown as
        // it is, 100 as "99+".
        const unreadCount = props.unreadCounts[tab.id] ?? 0
        // The row itself has no click handler: the title and the cross are separate buttons, so
        // closing a tab doesn't select it as well. The tab with the id "default" has no cross and
        // can't be closed here.
        return (
          <div className="row" key={tab.id} aria-current={tab.id === props.activeTabId}>
            <Icon icon={tab.id === 'default' ? MainAgentGlyph : AgentGlyph} small />
            <button type="button" className="grow truncate" onClick={() => props.onTabClick(tab.id)}>
              {tab.title}
            </button>
            {tab.id !== 'default' && (
              <IconButton
                icon={X}
                small
                className="late"
                label={texts.close}
                onClick={() => props.onTabClose(tab.id)}
              />
            )}
            {tab.isLoading && <i className="spinner" />}
            {unreadCount > 0 && <span className="badge count">{unreadCount > 99 ? '99+' : unreadCount}</span>}
            {props.taskCompletionUnreadTabIds.has(tab.id) && (
              <i className="dot" role="img" aria-label={texts.done} />
            )}
          </div>
        )
      })}
    </nav>
  )
}
