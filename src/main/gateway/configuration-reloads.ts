/*
 * Carries changed model and tool settings over to runtimes that already exist. Idle runtimes are
 * updated or destroyed at once. A model update or tool reset that meets a running answer is only
 * noted, in a set of tab ids or a single flag, and applyPending works through both notes after a
 * completed run. The notes hold no settings, so what is configured at that later moment is what
 * gets applied.
 */
import type { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import {
  getContextWindowFromModelId,
  getMaxTokensFromModelId,
} from '#shared/model-catalogue/model-info-fetcher.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelConfig } from '#types/config.ts'
import type { RuntimePool } from './runtime-pool.ts'
import { getEffectiveProfile } from './tab-runtime.ts'

const logger = createLogger('Gateway')

/** Brings changes of the configuration to the live runtimes, but never into a running answer. */
export class ConfigurationReloads {
  readonly #runtimes: RuntimePool
  /** Tabs whose model update waits for the end of a run. */
  #pendingModelTabIds = new Set<string>()
  /** A reset of all runtimes waits until none is generating. */
  #isResetPending = false

  constructor(runtimes: RuntimePool) {
    this.#runtimes = runtimes
  }

  reloadModels(): void {
    const activeConfig = SystemConfigStore.getInstance().getModelConfig()
    for (const [tabId, runtime] of this.#runtimes.entries()) {
      const isGenerating = this.#runtimes.isGenerating(tabId)
      if (!activeConfig) {
        if (isGenerating) {
          logger.info(`Runtime 正在执行中，跳过模型配置清空: ${tabId}`)
        } else {
          logger.info(`销毁无可用模型配置的空闲 Runtime: ${tabId}`)
          this.#runtimes.destroyInBackground(tabId)
        }
        continue
      }
      // A profile found for the tab itself goes before the active one, so changing the active
      // model leaves such a tab on its own.
      const profile = getEffectiveProfile(tabId) ?? activeConfig
      // Comes before the check for a running answer, so that renaming or reordering profiles
      // neither touches a runtime nor queues its tab.
      if (isUnchanged(runtime, profile)) continue
      if (isGenerating) {
        this.#pendingModelTabIds.add(tabId)
        logger.info(`Runtime 正在执行中，延迟模型热更新: ${tabId}`)
      } else {
        runtime.updateModelConfig(profile)
        logger.info(`✅ Runtime 模型热更新: ${tabId}`)
      }
    }
    logger.info('✅ 模型配置已重新加载')
  }

  /** False when the tab has no runtime, or takes its model after the running answer. */
  updateTabModel(tabId: string, modelConfig: ModelConfig): boolean {
    const runtime = this.#runtimes.get(tabId)
    if (!runtime) return false
    if (this.#runtimes.isGenerating(tabId)) {
      // Only the id is kept, not modelConfig: applyPending asks getEffectiveProfile again, so the
      // tab's choice must be stored by then.
      this.#pendingModelTabIds.add(tabId)
      logger.info(`Runtime 正在执行中，延迟会话模型热更新: ${tabId}`)
      return false
    }
    runtime.updateModelConfig(modelConfig)
    logger.info(`✅ 会话模型热更新完成: ${tabId}`)
    return true
  }

  reloadTools(): void {
    // One running answer holds the reset back for all runtimes, idle ones included, because the
    // reset destroys the whole pool.
    if (this.#runtimes.isAnyGenerating()) {
      this.#isResetPending = true
      logger.info('⏳ 存在正在执行的会话，工具配置将在全部执行结束后重载')
      return
    }
    this.#runtimes.destroyAllInBackground()
    logger.info('✅ 工具配置已重新加载，AgentRuntime 已重置')
  }

  /** After a completed run. */
  applyPending(): void {
    if (this.#pendingModelTabIds.size > 0) {
      const tabIds = [...this.#pendingModelTabIds]
      // Replaced before the update, since #updateModels puts tabs that are generating again back
      // into the pending set. Clearing it afterwards would lose them.
      this.#pendingModelTabIds = new Set()
      logger.info(`🔄 执行延迟模型热更新: ${tabIds.join(', ')}`)
      this.#updateModels(tabIds)
    }
    if (!this.#isResetPending) return
    // If tab A's run ends while B still generates, the flag stays set and the call after B's run
    // tries again.
    if (this.#runtimes.isAnyGenerating()) {
      logger.info('⏳ 仍有会话正在执行，继续延迟 AgentRuntime 重置')
      return
    }
    this.#isResetPending = false
    this.#runtimes.destroyAllInBackground()
    logger.info('✅ 延迟 AgentRuntime 重置完成')
  }

  #updateModels(tabIds: string[]): void {
    const activeConfig = SystemConfigStore.getInstance().getModelConfig()
    // With no active model the ids taken from the set are dropped, not queued again.
    if (!activeConfig) return
    for (const tabId of tabIds) {
      const runtime = this.#runtimes.get(tabId)
      if (!runtime) continue
      if (this.#runtimes.isGenerating(tabId)) {
        this.#pendingModelTabIds.add(tabId)
        continue
      }
      runtime.updateModelConfig(getEffectiveProfile(tabId) ?? activeConfig)
      logger.info(`✅ 延迟 Runtime 模型热更新: ${tabId}`)
    }
  }
}

/** Whether the runtime's requests would stay the same: names, order and times of a profile don't count. */
function isUnchanged({ config, runtimeConfig: { model } }: AgentRuntime, profile: ModelConfig): boolean {
  // Zero counts as unset here, as it does for maxTokens below; the limit is then derived from the
  // model id. The result also feeds the fallback for maxTokens, so it has to be settled first.
  const contextWindow = profile.contextWindow || getContextWindowFromModelId(profile.modelId)
  return (
    model.id === profile.modelId &&
    config.apiKey === profile.apiKey &&
    config.baseUrl === profile.baseUrl &&
    config.apiType === profile.apiType &&
    config.providerName === profile.providerId &&
    model.contextWindow === contextWindow &&
    model.maxTokens === (profile.maxTokens || getMaxTokensFromModelId(profile.modelId, contextWindow))
  )
}
