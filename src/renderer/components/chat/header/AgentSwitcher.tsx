import { ChevronDown } from 'lucide-react'
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { AgentGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { moveFocus } from '#renderer/components/ui/move-focus.ts'
import { useOutsidePress } from '#renderer/components/ui/use-outside-press.ts'
import { useCommandHandler, useShortcutLabel, useShortcutLayer } from '#renderer/shortcuts/use-shortcuts.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { findRecentAgents } from './recent-agents.ts'

const TEXTS = {
  zh: {
    select: '快速选择最近使用的智能体',
    running: '正在执行',
    current: '当前智能体',
    none: '暂无可用智能体',
  },
  en: {
    select: 'Quickly select a recently used agent',
    running: 'Running',
    current: 'Current agent',
    none: 'No available agents',
  },
}

interface AgentSwitcherProps {
  agentName: string
  tabs: AgentTab[]
  activeTabId: string
  onSelect: (tabId: string) => void
}

/** The name of the agent on the screen, and the way to those used before it. */
export function AgentSwitcher({ agentName, tabs, activeTabId, onSelect }: AgentSwitcherProps) {
  const texts = TEXTS[useLanguage()]
  const [isOpen, setIsOpen] = useState(false)
  const switcher = useRef<HTMLDivElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const shortcut = useShortcutLabel('agent.recent.open')
  const recentAgents = useMemo(() => findRecentAgents(tabs), [tabs])

  useCommandHandler('agent.recent.open', {
    execute: () => setIsOpen(true),
    enabled: () => recentAgents.length > 0,
  })
  const close = () => {
    setIsOpen(false)
    trigger.current?.focus()
  }
  useShortcutLayer(isOpen, {
    id: 'agent-switcher',
    type: 'transient',
    scope: 'chat',
    blocksLowerScopes: false,
    dismiss: close,
  })
  useEffect(() => {
    if (!isOpen) return
    const items = switcher.current?.querySelector('[role=menu]')
    const item = items?.querySelector<HTMLElement>('[aria-current]') ?? items?.querySelector('button')
    item?.focus()
  }, [isOpen])
  useOutsidePress(
    isOpen,
    (target) => switcher.current?.contains(target) === true,
    () => setIsOpen(false),
  )

  const openByKey = (event: KeyboardEvent) => {
    if (isOpen || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return
    event.preventDefault()
    event.stopPropagation()
    setIsOpen(true)
  }
  return (
    <div ref={switcher} className="agent-switcher">
      <Tooltip content={shortcut ? `${texts.select}  ${shortcut.label}` : texts.select}>
        <button
          ref={trigger}
          type="button"
          aria-label={texts.select}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          aria-keyshortcuts={shortcut?.ariaKeyShortcuts}
          onClick={() => setIsOpen(!isOpen)}
          onKeyDown={openByKey}
        >
          <span className="truncate">{tabs.find(({ id }) => id === activeTabId)?.title || agentName}</span>
          <Icon icon={ChevronDown} />
        </button>
      </Tooltip>
      {isOpen && (
        <div
          role="menu"
          tabIndex={-1}
          aria-label={texts.select}
          className="menu"
          onKeyDown={moveFocus}
          onBlur={({ relatedTarget }) => {
            if (relatedTarget && !switcher.current?.contains(relatedTarget)) setIsOpen(false)
          }}
        >
          {recentAgents.map((tab) => (
            <button
              type="button"
              role="menuitem"
              key={tab.id}
              className="row"
              title={tab.title}
              aria-current={tab.id === activeTabId || undefined}
              onClick={() => {
                close()
                onSelect(tab.id)
              }}
            >
              <Icon icon={AgentGlyph} small />
              <span className="grow truncate">{tab.title}</span>
              {tab.isLoading && <i className="spinner" role="img" aria-label={texts.running} />}
              {tab.id === activeTabId && <i className="dot" role="img" aria-label={texts.current} />}
            </button>
          ))}
          {recentAgents.length === 0 && <p className="none">{texts.none}</p>}
        </div>
      )}
    </div>
  )
}
