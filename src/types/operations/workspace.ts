/*
 * Types the operations on the workspace settings.
 */
import type { WorkspaceSettings } from '#types/config.ts'
import type { NoInput, Operation, Result } from './operation.ts'

/**
 * The answer of reads and of changes to a single folder alike: the whole settings, so the caller
 * needn't read them again. Only 'workspace:save-settings' answers without them.
 */
type Settings = Result<{ settings: WorkspaceSettings }>

export interface WorkspaceOperations {
  'workspace:get-settings': Operation<NoInput, Settings>
  'workspace:get-default-settings': Operation<NoInput, Settings>
  'workspace:save-settings': Operation<WorkspaceSettings, Result>
  'workspace:add-skill-dir': Operation<{ dir: string }, Settings>
  'workspace:remove-skill-dir': Operation<{ dir: string }, Settings>
  'workspace:set-default-skill-dir': Operation<{ dir: string }, Settings>
  'workspace:add-workspace-dir': Operation<{ dir: string }, Settings>
  'workspace:remove-workspace-dir': Operation<{ dir: string }, Settings>
}
