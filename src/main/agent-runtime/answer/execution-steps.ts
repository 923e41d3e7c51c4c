import { compactFileChangesInMessages } from '#shared/file-change.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ExecutionStep } from '#types/execution-step.ts'

const logger = createLogger('MessageHandler')

/** What is known of a step before it runs. */
export type StepStart = Pick<ExecutionStep, 'id' | 'toolName' | 'params'>
type StepUpdate = Partial<Pick<ExecutionStep, 'status' | 'result' | 'error' | 'fileChanges'>>

/** The steps of one user message, in the order of their start. Tells a listener about every change. */
export class ExecutionSteps {
  #steps: ExecutionStep[] = []
  /** Gets copies. */
  onUpdate?: (steps: ExecutionStep[]) => void

  /** The live list. */
  get list(): ExecutionStep[] {
    return this.#steps
  }

  has(id: string): boolean {
    return this.#steps.some((step) => step.id === id)
  }

  add(step: StepStart): void {
    this.#steps.push({ ...step, status: 'running', timestamp: Date.now() })
    logger.info(`📋 添加执行步骤: ${step.toolName} running`)
    this.#notify()
  }

  update(id: string, update: StepUpdate): void {
    const step = this.#steps.find((candidate) => candidate.id === id)
    if (!step) return
    Object.assign(step, update)
    if (update.status) {
      step.duration = Date.now() - step.timestamp
      logger.info(`📋 更新执行步骤: ${step.toolName} ${update.status}`)
    }
    if (update.fileChanges) {
      const [message] = compactFileChangesInMessages([{ executionSteps: this.#steps }])
      this.#steps = message!.executionSteps
    }
    this.#notify()
  }

  /** A step left running would later pass for a call that has succeeded. */
  cancelRunning(): void {
    const running = this.#steps.filter((step) => step.status === 'running')
    for (const step of running) {
      Object.assign(step, { status: 'error', error: '执行已取消', duration: Date.now() - step.timestamp })
    }
    if (running.length > 0) this.#notify()
  }

  /** Begins a new list: whoever still reads the old one keeps it. */
  clear(): void {
    this.#steps = []
  }

  #notify(): void {
    try {
      this.onUpdate?.(this.#steps.map((step) => ({ ...step })))
    } catch (error) {
      logger.warn('⚠️ 执行步骤回调失败:', error)
    }
  }
}
