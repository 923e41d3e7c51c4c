/*
 * Asks the model for a tab title in the background once an answer is there, and leaves it to the
 * host whether the title still applies. The default title read at the start goes back with the
 * result, so that a name changed meanwhile can be told.
 */
import type { MessageHandlerHost } from '#main/gateway/contract.ts'
import { generateAutoTabTitleWithAI, shouldScheduleAutoTabTitle } from '#main/tab-auto-title.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('AutoTabTitle')

/** Names tabs after what they were first asked, beside everything else. */
export class AutoTitles {
  readonly #host: Pick<MessageHandlerHost, 'getPendingAutoTitleDefault' | 'applyAutoTabTitle'>
  readonly #busyTabIds = new Set<string>()

  constructor(host: Pick<MessageHandlerHost, 'getPendingAutoTitleDefault' | 'applyAutoTabTitle'>) {
    this.#host = host
  }

  schedule(tabId: string, roundN: number | undefined, userMessage: string, assistantMessage: string): void {
    const defaultTitle = this.#host.getPendingAutoTitleDefault(tabId)
    if (roundN === undefined || !defaultTitle || !shouldScheduleAutoTabTitle(roundN, defaultTitle)) return
    // A tab has at most one title request under way; `finally` frees it again, also after a
    // failure.
    if (this.#busyTabIds.has(tabId)) return
    this.#busyTabIds.add(tabId)
    generateAutoTabTitleWithAI({ sessionId: tabId, userMessage, assistantMessage })
      .then((result) => {
        if (!result || this.#host.applyAutoTabTitle(tabId, defaultTitle, result.title)) return
        logger.info(`⏭️ 标题已变化或资格已消费，跳过写入: ${tabId}`)
      })
      .catch((error) => logger.warn('⚠️ 自动标题任务失败:', error))
      .finally(() => this.#busyTabIds.delete(tabId))
  }
}
