import type { ExecutionStep } from '#types/execution-step.ts'
import type { TaskCompletionNotifier } from './task-completion-notifier.ts'

/** Follows one message that the user sent from the window, until its run or the last retry of it has ended. */
export class TaskNotificationRun {
  readonly #notifier: TaskCompletionNotifier
  readonly #tabId: string
  readonly #startedAt: number
  #hasToolCalls = false
  #isCompleted = false

  constructor(notifier: TaskCompletionNotifier, tabId: string, startedAt: number) {
    this.#notifier = notifier
    this.#tabId = tabId
    this.#startedAt = startedAt
  }

  observeExecutionSteps(steps: readonly ExecutionStep[]): void {
    if (steps.length > 0) this.#hasToolCalls = true
  }

  /** Only the first call counts. Answers whether a notification was shown. */
  complete(status: 'success' | 'failed' | 'cancelled', error?: string): boolean {
    if (this.#isCompleted) return false
    this.#isCompleted = true
    if (status === 'cancelled') return false
    return this.#notifier.notify({
      tabId: this.#tabId,
      status,
      startedAt: this.#startedAt,
      hasToolCalls: this.#hasToolCalls,
      error,
    })
  }
}
