/*
 * Types the operations on agent tabs: their life and order, the settings of one tab, and the
 * export and import of an agent as a zip. Nearly all take a `tabId` and answer with a `Result`.
 * Settings come in pairs, one operation to read and one to write. An import answers with the new
 * tab together with a report of what the package contained.
 */
import type { AgentTab, AgentTabSummary } from '#types/agent-tab.ts'
import type { TabReplyMode } from '#types/config.ts'
import type { UIMessage } from '#types/ui-message.ts'
import type { NoInput, Operation, Result } from './operation.ts'

interface TabId {
  tabId: string
}

/** How the project's old path was replaced in an imported history. */
export interface HistoryProjectPathReplacement {
  /**
   * Both paths can be null, as can `skippedReason`, so `replaced` is the field to test first.
   */
  oldProjectPath: string | null
  newProjectPath: string | null
  totalMatches: number
  replaced: boolean
  skippedReason: string | null
  /**
   * One entry for each text that was looked for, with its own number of matches.
   */
  pairs: { from: string; to: string; matches: number }[]
}

/** What an agent's package has brought along. */
export interface ImportedParts {
  skills: string[]
  skippedSkills: string[]
  memoryImported: boolean
  historyImported: boolean
  projectDirectoryImported: boolean
  projectDirectoryPath: string | null
  historyProjectPathReplacement: HistoryProjectPathReplacement | null
}

/**
 * Answers written as `Result<{ … }>` carry their fields on success only. Those written as `Result
 * & { … }`, such as `fullAccess` and `replyMode`, carry them after a failure too, so a caller can
 * read them without checking `success`.
 */
export interface TabOperations {
  'tab:create': Operation<{ title?: string }, Result<{ tab: AgentTabSummary }>>
  'tab:close': Operation<TabId, Result>
  'tab:get-all': Operation<NoInput, Result<{ tabs: AgentTabSummary[] }>>
  /** Both flags are true unless given otherwise; `messages` only come when the history was asked for. */
  'tab:switch': Operation<
    TabId & { loadHistory?: boolean; activate?: boolean },
    Result<{ messages?: UIMessage[] }>
  >
  'tab:rename': Operation<TabId & { title: string }, Result<{ title: string }>>
  'tab:duplicate': Operation<TabId, Result<{ tab: AgentTab }>>
  'tab:save-sort-order': Operation<{ tabOrders: { id: string; sortOrder: number }[] }, Result>

  'tab:get-work-prompt': Operation<TabId, Result<{ workPrompt: string }>>
  'tab:set-work-prompt': Operation<TabId & { workPrompt: string | null }, Result>
  'tab:get-fast-mode': Operation<TabId, Result<{ fastMode: boolean }>>
  'tab:set-fast-mode': Operation<TabId & { fastMode: boolean }, Result>
  'tab:get-skill-whitelist': Operation<TabId, Result<{ whitelist: string[] }>>
  'tab:set-skill-whitelist': Operation<TabId & { whitelist: string[] | null }, Result>
  'tab:get-workspace-dirs': Operation<TabId, Result<{ workspaceDirs: string[] | null }>>
  'tab:set-workspace-dirs': Operation<TabId & { dirs: string[] | null }, Result>
  'tab:get-security-boundary': Operation<TabId, Result & { fullAccess: boolean }>
  'tab:set-full-access': Operation<TabId & { fullAccess: boolean }, Result>
  'tab:get-reply-mode': Operation<TabId, Result & { replyMode: TabReplyMode }>
  'tab:set-reply-mode': Operation<TabId & { replyMode: TabReplyMode }, Result>

  'tab:export-agent': Operation<
    TabId & {
      /**
       * The one required choice of an export; an empty list names no skill.
       */
      skillNames: string[]
      includeMemory?: boolean
      includeHistory?: boolean
      includeProjectDirectory?: boolean
      password?: string
      savePath?: string
    },
    Result<{ zipPath: string; savedPath: string }>
  >
  'tab:import-agent': Operation<
    { zipPath: string; password?: string },
    Result<ImportedParts & { tab: { id: string; title: string } }>
  >
}
