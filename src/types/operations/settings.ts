import type { NameConfig } from '#types/config.ts'
import type { NoInput, Operation, Result } from './operation.ts'

export interface SettingOperations {
  // The calls themselves fail when a name can't be read or saved.
  'name-config:get': Operation<NoInput, { success: true; config: NameConfig }>
  'name-config:get-tab-agent-name': Operation<{ tabId: string }, { success: true } & NameConfig>
  'name-config:save-agent-name': Operation<{ agentName: string }, { success: true; agentName: string }>
  'name-config:save-user-name': Operation<{ userName: string }, { success: true }>

  'app-setting:save': Operation<{ key: string; value: string }, Result>
  /** `value` is null when the setting was never saved or can't be read. */
  'app-setting:get': Operation<{ key: string }, { success: boolean; value: string | null }>
}
