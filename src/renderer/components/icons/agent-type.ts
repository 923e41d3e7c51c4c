/*
 * Gives a tab's type its label and glyph; a type other than the two named falls through to the
 * plain agent.
 */
import type { LucideIcon } from 'lucide-react'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { Language } from '#renderer/text/language.ts'
import { AgentGlyph, ConnectorAgentGlyph, ScheduledTaskGlyph } from './glyphs.ts'

export function describeAgentType(
  tab: Pick<AgentTab, 'type'>,
  lang: Language,
): { label: string; Icon: LucideIcon } {
  // `as const` keeps tuples, so Icon is typed as a glyph, not also as a string.
  const [zh, en, Icon] =
    tab.type === 'connector'
      ? (['连接器智能体', 'Connector agent', ConnectorAgentGlyph] as const)
      : tab.type === 'scheduled_task'
        ? (['定时任务智能体', 'Scheduled agent', ScheduledTaskGlyph] as const)
        : (['智能体', 'Agent', AgentGlyph] as const)
  return { label: lang === 'zh' ? zh : en, Icon }
}
