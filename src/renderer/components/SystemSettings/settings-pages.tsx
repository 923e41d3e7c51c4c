import { Cpu, CreditCard, Keyboard, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { ConnectorsGlyph } from '#renderer/components/icons/glyphs.ts'
import { AgentApiPanel } from '#renderer/components/settings/agent-api/AgentApiPanel.tsx'
import { ModelConfig } from '#renderer/components/settings/model/ModelConfig.tsx'
import { Subscription } from '#renderer/components/settings/subscription/Subscription.tsx'
import { ShortcutSettings } from '#renderer/components/shortcuts/ShortcutSettings.tsx'

export type SettingsTab =
  | 'quickstart'
  | 'model'
  | 'environment'
  | 'tools'
  | 'mcp'
  | 'workspace'
  | 'connectors'
  | 'version'
  | 'token-usage'
  | 'shortcuts'
  | 'subscription'

/** What a page gets from the dialog. */
export interface SettingsPageContext {
  /** The agent on screen. */
  activeTabId: string
}

export interface SettingsPage {
  tab: SettingsTab
  /** A key of the page's texts. */
  title: string
  icon: LucideIcon
  /** Opens the page by keys. */
  command?: { id: string; payload?: unknown }
  render: (context: SettingsPageContext) => ReactNode
}

/** The pages of the settings, in the order of their list. What leads to a missing one isn't shown. */
export const SETTINGS_PAGES: readonly SettingsPage[] = [
  {
    tab: 'model',
    title: 'settings.model',
    icon: Cpu,
    command: { id: 'app.settings.open', payload: { tab: 'model' } },
    render: ({ activeTabId }) => <ModelConfig tabId={activeTabId} />,
  },
  {
    // The chat platforms are still to come.
    tab: 'connectors',
    title: 'settings.connectors',
    icon: ConnectorsGlyph,
    render: () => <AgentApiPanel />,
  },
  {
    tab: 'shortcuts',
    title: 'settings.shortcuts',
    icon: Keyboard,
    command: { id: 'app.shortcuts.open' },
    render: () => <ShortcutSettings />,
  },
  {
    tab: 'subscription',
    title: 'settings.subscription',
    icon: CreditCard,
    render: () => <Subscription />,
  },
]

export function hasSettingsPage(tab: SettingsTab): boolean {
  return SETTINGS_PAGES.some((page) => page.tab === tab)
}
