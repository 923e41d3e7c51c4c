/*
 * Picks the small icon for an agent's row by the first rule that fits.
 */
import { getConnectorIcon } from '#renderer/components/icons/ConnectorIcons.tsx'
import {
  AgentGlyph,
  FastModeGlyph,
  MainAgentGlyph,
  ScheduledTaskGlyph,
} from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'

export function AgentIcon({ tab, isFastMode }: { tab: AgentTab; isFastMode: boolean }) {
  // Scheduled or locked wins over everything else, and fast mode in turn hides a connector's own
  // icon.
  if (tab.type === 'scheduled_task' || tab.isLocked) return <Icon icon={ScheduledTaskGlyph} small />
  if (isFastMode) return <Icon icon={FastModeGlyph} small />
  const ConnectorIcon = tab.type === 'connector' ? getConnectorIcon(tab.connectorId) : undefined
  // A connector that has no icon falls through to the plain glyphs.
  if (ConnectorIcon) return <ConnectorIcon className="icon sm" />
  return <Icon icon={tab.id === MAIN_TAB_ID ? MainAgentGlyph : AgentGlyph} small />
}
