/*
 * Declares what the connector operations take and answer: configuration, start and stop, pairing,
 * instances per platform, and customer-service accounts. Most inputs are built by intersecting a
 * small id record with the fields that one operation adds. Every key begins with `connector:`, the
 * prefix by which `EnvelopedOperation` picks the answers that reach the window inside a second
 * record.
 */
import type { PairingRecord } from '#types/config.ts'
import type { NoInput, Operation, Result } from './operation.ts'

export interface ConnectorSummary {
  id: string
  name: string
  version: string
  enabled: boolean
  /**
   * Tells only that a configuration exists; its content comes from `connector:get-config`, where
   * `config` may be null.
   */
  hasConfig: boolean
}

export interface CustomerServiceAccount {
  /**
   * Spelled differently from the `openKfId` that the account operations take, so a listed or newly
   * added account's id has to be passed on under the other name.
   */
  open_kfid: string
  name: string
  avatar?: string
}

/**
 * Both an input and an answer: creating an instance answers this record, and the same record can
 * then be handed to the start, configuration and remove operations.
 */
interface ConnectorId {
  connectorId: string
}

/** An account of the customer service. */
interface AccountId {
  openKfId: string
}

/**
 * Takes nothing, so the caller learns the new instance's id only from a successful answer.
 */
type CreateInstance = Operation<NoInput, Result<ConnectorId>>
type RemoveInstance = Operation<ConnectorId, Result>

/**
 * Where an answer is `Result & { ... }` instead of `Result<{ ... }>`, the added field is there on
 * failure too: `value` and `dirs` can be read without checking `success`, but a null alone doesn't
 * tell whether the call failed.
 */
export interface ConnectorOperations {
  'connector:get-all': Operation<NoInput, Result<{ connectors: ConnectorSummary[] }>>
  'connector:get-config': Operation<
    ConnectorId,
    Result<{ config: Record<string, unknown> | null; enabled: boolean }>
  >
  'connector:save-config': Operation<
    ConnectorId & { config: Record<string, unknown>; enabled?: boolean },
    Result
  >
  'connector:start': Operation<ConnectorId, Result>
  'connector:stop': Operation<ConnectorId, Result>
  'connector:health-check': Operation<ConnectorId, Result<{ status: string; message?: string }>>

  /** Of all connectors when none is named. */
  'connector:get-pairing-records': Operation<Partial<ConnectorId>, Result<{ records: PairingRecord[] }>>
  'connector:approve-pairing': Operation<{ pairingCode: string }, Result>
  'connector:set-admin-pairing': Operation<ConnectorId & { userId: string; isAdmin: boolean }, Result>
  'connector:delete-pairing': Operation<ConnectorId & { userId: string }, Result>

  'connector:create-wechat': CreateInstance
  'connector:remove-wechat': RemoveInstance
  'connector:create-wecom': CreateInstance
  'connector:remove-wecom': RemoveInstance
  'connector:create-feishu': CreateInstance
  'connector:remove-feishu': RemoveInstance
  'connector:create-dingtalk': CreateInstance
  'connector:remove-dingtalk': RemoveInstance

  /** A person answers in the agent's place. */
  'connector:direct-reply': Operation<{ tabId: string; content: string }, Result>

  'connector:get-kf-list': Operation<NoInput, Result<{ accountList: CustomerServiceAccount[] }>>
  'connector:get-kf-url': Operation<AccountId & { scene?: string }, Result<{ url: string }>>
  'connector:add-kf-account': Operation<{ name: string; avatarPath?: string }, Result<{ open_kfid: string }>>
  'connector:del-kf-account': Operation<AccountId, Result>
  'connector:update-kf-account': Operation<AccountId & { name: string; avatarPath?: string }, Result>
  'connector:save-kf-welcome': Operation<AccountId & { welcome: string }, Result>
  'connector:get-kf-welcome': Operation<AccountId, Result & { value: string | null }>

  // These serve the instances of every platform; `settingKey` names the app setting that keeps the value.
  'connector:save-work-prompt': Operation<
    ConnectorId & { settingKey: string; workPrompt: string | null },
    Result
  >
  'connector:save-kf-workspace-dirs': Operation<
    ConnectorId & { settingKey: string; dirs: string[] | null },
    Result
  >
  'connector:get-kf-workspace-dirs': Operation<{ settingKey: string }, Result & { dirs: string[] | null }>
}
