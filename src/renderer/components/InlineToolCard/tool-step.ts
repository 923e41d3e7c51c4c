/*
 * Derives what the rows of a step show: a summary of at most one short line, whether there are
 * details, and whether a new step object would look the same as the last.
 */
import { isSameExecutionStep } from '#renderer/state/conversation/execution-steps.ts'
import type { ExecutionStep } from '#types/execution-step.ts'

const SUMMARY_LENGTH = 60

/** What the call is about, on one line. */
export function summarizeToolParams({ toolName, params }: ExecutionStep): string {
  if (!params) return ''
  if (toolName === 'bash' && params.command) return cutEnd(String(params.command))
  if (params.path) {
    const path = String(params.path)
    // A path loses its start and keeps its end, where the file name stands: 61 characters become
    // an ellipsis and the last 57.
    return path.length > SUMMARY_LENGTH ? `…${path.slice(-(SUMMARY_LENGTH - 3))}` : path
  }
  return cutEnd(Object.values(params).find((value) => typeof value === 'string') ?? '')
}

function cutEnd(text: string): string {
  return text.length > SUMMARY_LENGTH ? `${text.slice(0, SUMMARY_LENGTH)}…` : text
}

export function hasStepDetails({ params, result, error }: ExecutionStep): boolean {
  return !!(params || result || error)
}

/** Whether a card of the step would look as before. */
export function isSameToolStep(before: ExecutionStep | undefined, after: ExecutionStep | undefined): boolean {
  if (before === after) return true
  if (!before || !after) return false
  // params is compared by identity, so equal params in a new object count as a change.
  return before.params === after.params && isSameExecutionStep(before, after)
}
