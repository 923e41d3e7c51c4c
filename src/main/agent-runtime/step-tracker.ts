/*
 * Keeps one plan in memory and moves it from planning through executing to completed or failed.
 * Changes are made in place on the current step, which an index selects, and then passed to a
 * single callback. The caller sets the order: the tracker runs nothing itself and doesn't check
 * that a step succeeded before moving on. A new plan replaces the old one.
 */
import { generatePlanId, generateStepId } from '#shared/utils/identifiers.ts'

const MAX_RETRIES = 5

export interface PlanStep {
  id: string
  description: string
  status: 'pending' | 'running' | 'success' | 'error'
  /** Failures so far. */
  retryCount: number
  maxRetries: number
  startTime?: number
  endTime?: number
  error?: unknown
}

export interface TaskPlan {
  id: string
  description: string
  steps: PlanStep[]
  /**
   * Reaches `steps.length` when the plan completes; there is no current step from then on.
   */
  currentStepIndex: number
  status: 'planning' | 'executing' | 'completed' | 'failed'
}

/** Holds one task plan and reports every change of it. */
export class StepTracker {
  #plan?: TaskPlan
  #onPlanUpdate?: (plan: TaskPlan) => void

  setOnPlanUpdate(callback: (plan: TaskPlan) => void): void {
    this.#onPlanUpdate = callback
  }

  createPlan(description: string, stepDescriptions: string[]): TaskPlan {
    const steps = stepDescriptions.map((step): PlanStep => {
      return {
        id: generateStepId(),
        description: step,
        status: 'pending',
        retryCount: 0,
        maxRetries: MAX_RETRIES,
      }
    })
    const plan: TaskPlan = {
      id: generatePlanId(),
      description,
      steps,
      currentStepIndex: 0,
      status: 'planning',
    }
    this.#plan = plan
    this.#notify()
    // This is the tracker's own object, not a copy, so the caller sees later changes in it.
    return plan
  }

  startExecution(): void {
    if (!this.#plan) throw new Error('没有活动的任务计划')
    this.#plan.status = 'executing'
    this.#notify()
  }

  getCurrentStep(): PlanStep | undefined {
    return this.#plan?.steps[this.#plan.currentStepIndex]
  }

  markStepRunning(): void {
    this.#updateCurrentStep({ status: 'running', startTime: Date.now() })
  }

  markStepSuccess(): void {
    this.#updateCurrentStep({ status: 'success', endTime: Date.now() })
  }

  /** Whether the step may be tried again. When not, the plan has failed. */
  markStepError(error: unknown): boolean {
    const step = this.getCurrentStep()
    if (!this.#plan || !step) return false
    step.retryCount += 1
    // With a maximum of 5, counts 1 to 4 allow another try and the fifth doesn't, so the first
    // attempt is included in the limit.
    const mayRetry = step.retryCount < step.maxRetries
    // Set before the step is updated, so that the one report below shows the failed plan and the
    // failed step together.
    if (!mayRetry) this.#plan.status = 'failed'
    this.#updateCurrentStep({
      status: mayRetry ? 'pending' : 'error',
      error: mayRetry ? undefined : error,
      endTime: Date.now(),
    })
    return mayRetry
  }

  /** False when there is no further step. */
  moveToNextStep(): boolean {
    const plan = this.#plan
    if (!plan) return false
    plan.currentStepIndex += 1
    const hasNext = plan.currentStepIndex < plan.steps.length
    if (!hasNext) plan.status = 'completed'
    this.#notify()
    return hasNext
  }

  getCurrentPlan(): TaskPlan | undefined {
    return this.#plan
  }

  clearPlan(): void {
    // Without a plan there is nothing to report, so the callback isn't told.
    this.#plan = undefined
  }

  hasActivePlan(): boolean {
    // A plan that is still in planning counts as active too.
    return this.#plan !== undefined && this.#plan.status !== 'completed' && this.#plan.status !== 'failed'
  }

  #updateCurrentStep(update: Partial<PlanStep>): void {
    const step = this.getCurrentStep()
    if (!step) return
    Object.assign(step, update)
    this.#notify()
  }

  #notify(): void {
    if (this.#plan) this.#onPlanUpdate?.(this.#plan)
  }
}
