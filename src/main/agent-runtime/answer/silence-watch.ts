import { sendLoadingStatus } from '#main/utils/loading-status.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('MessageHandler')

const LONG_THINKING_NOTIFY_MS = 180_000
const NO_ACTIVITY_STOP_MS = 30 * 60_000

/**
 * Tells the user when a model has shown nothing for long. Time is what the run's loop reports, not the clock's: a
 * reader who takes his time doesn't make the model silent.
 */
export class SilenceWatch {
  readonly #sessionId: string
  #activityIdleMs = 0
  #visibleIdleMs = 0
  #hasNotified = false

  constructor(sessionId: string) {
    this.#sessionId = sessionId
  }

  /** False when nothing at all has happened for so long that the run must be given up. */
  pass(milliseconds: number, isToolRunning: boolean): boolean {
    this.#activityIdleMs += milliseconds
    if (!isToolRunning) this.#visibleIdleMs += milliseconds
    if (this.#visibleIdleMs >= LONG_THINKING_NOTIFY_MS && !this.#hasNotified) {
      this.#hasNotified = true
      logger.warn(`[活性检测] ⚠️ ${LONG_THINKING_NOTIFY_MS / 1000}s 没有可见输出`)
      const text = '模型可能正在长时间思考中，如果你觉得等待过久，可以手动重试'
      sendLoadingStatus('long-thinking', this.#sessionId, text, { showRetry: true })
    }
    if (this.#activityIdleMs < NO_ACTIVITY_STOP_MS) return true
    logger.error(`[活性检测] ❌ ${NO_ACTIVITY_STOP_MS / 60_000} 分钟没有任何活动，停止生成`)
    return false
  }

  /** The agent loop does something, seen by the user or not. */
  noteActivity(): void {
    this.#activityIdleMs = 0
  }

  /** The user sees that the run goes on. */
  noteVisibleActivity(): void {
    this.#activityIdleMs = 0
    this.#visibleIdleMs = 0
    if (!this.#hasNotified) return
    this.#hasNotified = false
    sendLoadingStatus('processing', this.#sessionId)
  }

  /** For the log. */
  describe(): string {
    return `可见空闲 ${this.#visibleIdleMs / 1000}s, 活动空闲 ${this.#activityIdleMs / 1000}s`
  }
}
