/*
 * Joins the operation contracts of the separate families into one map keyed by operation name, and
 * derives from it the types for both ends of a call. A name is looked up once, in `Contract`; the
 * input and answer types read their half from the result, and the window's answer type wraps the
 * answer for the enveloped names. Because the map extends the families, two of them that declare
 * the same name with different contracts fail to compile.
 */
import type { OperationName } from './channels.ts'
import type { AgentApiOperations } from './operations/agent-api.ts'
import type { ConnectorOperations } from './operations/connectors.ts'
import type { FileDrawerOperations } from './operations/file-drawer.ts'
import type { FileOperations } from './operations/files.ts'
import type { KnowledgeOperations } from './operations/knowledge.ts'
import type { ManagerOperations } from './operations/managers.ts'
import type { McpOperations } from './operations/mcp.ts'
import type { MessageOperations } from './operations/messages.ts'
import type { ModelConfigOperations } from './operations/model-config.ts'
import type { Failure, Operation } from './operations/operation.ts'
import type { ProfileChoiceOperations } from './operations/profile-choices.ts'
import type { ProviderRoutingOperations } from './operations/provider-routing.ts'
import type { SettingOperations } from './operations/settings.ts'
import type { SystemToolOperations } from './operations/system-tools.ts'
import type { TabOperations } from './operations/tabs.ts'
import type { ToolConfigOperations } from './operations/tool-config.ts'
import type { UsageOperations } from './operations/usage.ts'
import type { WorkspaceOperations } from './operations/workspace.ts'

/** The contracts of all families. The page's calls and the host's bodies are both checked against them. */
interface Operations
  extends AgentApiOperations,
    ConnectorOperations,
    FileDrawerOperations,
    FileOperations,
    KnowledgeOperations,
    ManagerOperations,
    McpOperations,
    MessageOperations,
    ModelConfigOperations,
    ProfileChoiceOperations,
    ProviderRoutingOperations,
    SettingOperations,
    SystemToolOperations,
    TabOperations,
    ToolConfigOperations,
    UsageOperations,
    WorkspaceOperations {}

/**
 * A name that no family declares still resolves, but its input is `never`, so a call with it finds
 * no value to pass. The conditional distributes: a union of names gives the union of their
 * contracts.
 */
type Contract<Name extends OperationName> = Name extends keyof Operations
  ? Operations[Name]
  : Operation<never>

export type OperationInput<Name extends OperationName> = Contract<Name>['input']
/**
 * The answer as the operation's body gives it, before any envelope. For `connector:start` this is
 * `Result`, while `WindowAnswer` gives `{ success: true; data: Result } | Failure`, so the page
 * has to check `data.success` as well.
 */
export type OperationAnswer<Name extends OperationName> = Contract<Name>['answer']

/** These answers reach the window inside one more record, whose `success` only tells that the body didn't throw. */
export type EnvelopedOperation =
  | Extract<OperationName, `connector:${string}`>
  | 'model-config:get'
  | 'model-config:save'
  | 'model-config:profiles:get'
  | 'model-config:profiles:save'

/** What the page receives for an operation. */
export type WindowAnswer<Name extends OperationName> = Name extends EnvelopedOperation
  ? { success: true; data: OperationAnswer<Name> } | Failure
  : OperationAnswer<Name>
