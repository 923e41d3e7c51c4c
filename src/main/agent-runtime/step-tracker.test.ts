/*
 * Drives a tracker through a plan that completes and through one that fails. Both tests keep the
 * object that `createPlan` returned and watch it change, since the tracker edits its plan in
 * place.
 */
import { expect, test, vi } from 'vitest'
import { StepTracker } from './step-tracker.ts'

test('a plan runs step by step until it is complete', () => {
  const tracker = new StepTracker()
  const onPlanUpdate = vi.fn()
  tracker.setOnPlanUpdate(onPlanUpdate)
  expect(() => tracker.startExecution()).toThrow('没有活动的任务计划')
  expect([tracker.moveToNextStep(), tracker.markStepError('early')]).toEqual([false, false])

  const plan = tracker.createPlan('Trip', ['Pack', 'Go'])
  tracker.startExecution()
  tracker.markStepRunning()
  tracker.markStepSuccess()
  expect(tracker.moveToNextStep()).toBe(true)
  expect(tracker.getCurrentStep()).toMatchObject({ description: 'Go', status: 'pending', maxRetries: 5 })
  // Moving past the last step completes the plan, although `Go` is still pending.
  expect(tracker.moveToNextStep()).toBe(false)
  expect(plan).toMatchObject({ status: 'completed', steps: [{ status: 'success' }, { status: 'pending' }] })
  expect(tracker.getCurrentStep()).toBeUndefined()
  // The six reports are the creation, the start, running, success and two moves. All of them carry
  // the same object, so each equals its final state.
  expect(onPlanUpdate.mock.calls).toEqual(Array(6).fill([plan]))

  tracker.clearPlan()
  expect(tracker.getCurrentPlan()).toBeUndefined()
  expect(onPlanUpdate).toHaveBeenCalledTimes(6)
})

test('the fifth failure of a step fails the plan', () => {
  const tracker = new StepTracker()
  const { steps } = tracker.createPlan('Trip', ['Pack'])
  // Failures one to four put the step back to pending and drop the error; only the fifth keeps it.
  for (const retryCount of [1, 2, 3, 4]) {
    expect(tracker.markStepError('full')).toBe(true)
    expect(steps[0]).toMatchObject({ status: 'pending', retryCount, error: undefined })
  }
  expect(tracker.hasActivePlan()).toBe(true)
  expect(tracker.markStepError('full')).toBe(false)
  expect(steps[0]).toMatchObject({ status: 'error', retryCount: 5, error: 'full' })
  expect(tracker.hasActivePlan()).toBe(false)
})
