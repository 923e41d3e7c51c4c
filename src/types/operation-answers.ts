import type { AgentTabSummary } from './agent-tab.ts'
import type { OperationName } from './channels.ts'
import type { ModelConfig, ModelConfigProfile, NameConfig } from './config.ts'
import type { UIMessage } from './ui-message.ts'

export interface Failure {
  success: false
  /** A text for the user. */
  error: string
}

export type Result<Fields = unknown> = ({ success: true } & Fields) | Failure

/** What operations answer. Bodies and page callers are checked against it. */
interface OperationAnswers {
  'message:send': { success: true }
  'message:stop': { success: true }
  'tab:create': Result<{ tab: AgentTabSummary }>
  'tab:close': Result
  'tab:get-all': Result<{ tabs: AgentTabSummary[] }>
  /** `messages` only when the history was asked for. */
  'tab:switch': Result<{ messages?: UIMessage[] }>
  'model-config:get': Result<{ config?: ModelConfig }>
  'model-config:profiles:get': Result<{ profiles: ModelConfigProfile[] }>
  'model-config:profiles:save': Result
  'name-config:get': { success: true; config: NameConfig }
  'name-config:save-user-name': { success: true }
  'app-setting:save': Result
  /** `value` is null when the setting was never saved or can't be read. */
  'app-setting:get': { success: boolean; value: string | null }
}

export type OperationAnswer<Name extends OperationName> = Name extends keyof OperationAnswers
  ? OperationAnswers[Name]
  : unknown

/** These answers reach the window inside one more record, whose `success` only tells that the body didn't throw. */
type EnvelopedOperation =
  | Extract<OperationName, `connector:${string}`>
  | 'model-config:get'
  | 'model-config:save'
  | 'model-config:profiles:get'
  | 'model-config:profiles:save'

/** What the page receives for an operation. */
export type WindowAnswer<Name extends OperationName> = Name extends EnvelopedOperation
  ? { success: true; data: OperationAnswer<Name> } | Failure
  : OperationAnswer<Name>
