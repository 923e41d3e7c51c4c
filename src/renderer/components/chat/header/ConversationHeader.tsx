import { Ellipsis } from 'lucide-react'
import type { ComponentProps, MouseEvent } from 'react'
import {
  FolderGlyph,
  KnowledgeBaseGlyph,
  OpenFolderGlyph,
  ScheduledTaskGlyph,
  SettingsGlyph,
  SkillGlyph,
} from '#renderer/components/icons/glyphs.ts'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import {
  useCommandExecutor,
  useHasCommandHandler,
  useShortcutLabel,
} from '#renderer/shortcuts/use-shortcuts.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { RightPanel } from '../../ChatWindow/use-right-panel-state.ts'
import { AgentSwitcher } from './AgentSwitcher.tsx'
import './conversation-header.css'

const TEXTS = {
  zh: {
    agentMenu: '智能体菜单',
    skills: '技能管理',
    tasks: '定时任务',
    knowledge: '知识库',
    settings: '系统设置',
    files: '项目目录',
  },
  en: {
    agentMenu: 'Agent menu',
    skills: 'Skills',
    tasks: 'Tasks',
    knowledge: 'Knowledge Base',
    settings: 'Settings',
    files: 'Project Directory',
  },
}
const QUICK_START = { tab: 'quickstart' }

interface ConversationHeaderProps {
  agentName: string
  tabs: AgentTab[]
  activeTabId: string
  openPanel: RightPanel | undefined
  /** Pairing requests that wait for an answer. */
  pendingPairingCount: number
  onRecentAgentSelect: (tabId: string) => void
  onOpenTabContextMenu: (event: MouseEvent<HTMLElement>) => void
}

export function ConversationHeader({
  agentName,
  tabs,
  activeTabId,
  openPanel,
  pendingPairingCount,
  onRecentAgentSelect,
  onOpenTabContextMenu,
}: ConversationHeaderProps) {
  const texts = TEXTS[useLanguage()]
  return (
    <header className="conversation-header">
      <AgentSwitcher
        agentName={agentName}
        tabs={tabs}
        activeTabId={activeTabId}
        onSelect={onRecentAgentSelect}
      />
      <IconButton
        icon={Ellipsis}
        label={texts.agentMenu}
        aria-haspopup="menu"
        onClick={onOpenTabContextMenu}
      />
      <span className="grow" />
      <CommandButton command="skill.open" icon={SkillGlyph} label={texts.skills} />
      <CommandButton command="task.open" icon={ScheduledTaskGlyph} label={texts.tasks} />
      <CommandButton
        command="panel.knowledge.toggle"
        icon={KnowledgeBaseGlyph}
        label={texts.knowledge}
        aria-pressed={openPanel === 'knowledge'}
      />
      <CommandButton
        command="app.settings.open"
        payload={QUICK_START}
        icon={SettingsGlyph}
        label={texts.settings}
      >
        {pendingPairingCount > 0 && (
          <span className="badge count alert">{pendingPairingCount > 99 ? '99+' : pendingPairingCount}</span>
        )}
      </CommandButton>
      <CommandButton
        command="panel.files.toggle"
        icon={openPanel === 'files' ? OpenFolderGlyph : FolderGlyph}
        label={texts.files}
        aria-pressed={openPanel === 'files'}
      />
    </header>
  )
}

interface CommandButtonProps extends ComponentProps<typeof IconButton> {
  command: string
  payload?: unknown
}

/** Does the same as the command's keys, which it shows. Absent while nothing carries the command out. */
function CommandButton({ command, payload, ...attributes }: CommandButtonProps) {
  const commands = useCommandExecutor()
  const shortcut = useShortcutLabel(command, { payload })
  if (!useHasCommandHandler(command)) return null
  return (
    <IconButton {...attributes} shortcut={shortcut} onClick={() => void commands.execute(command, payload)} />
  )
}
