import { getStepFileChanges } from '#shared/file-change.ts'
import type { ExecutionStep } from '#types/execution-step.ts'

const COMPARED_FIELDS = ['id', 'toolName', 'toolLabel', 'status', 'result', 'error', 'duration'] as const

/** Whether both steps look alike. */
export function isSameExecutionStep(a: ExecutionStep, b: ExecutionStep): boolean {
  return (
    COMPARED_FIELDS.every((field) => a[field] === b[field]) && fileChangeIdsKey(a) === fileChangeIdsKey(b)
  )
}

function fileChangeIdsKey(step: ExecutionStep): string {
  return getStepFileChanges(step)
    .map(({ id }) => id)
    .join('|')
}

/**
 * The incoming steps, with the current objects of those that look as before: what keeps its object isn't drawn again.
 * Answers the current list itself when nothing has changed.
 */
export function mergeExecutionSteps<Incoming extends ExecutionStep[] | undefined>(
  current: ExecutionStep[] | undefined,
  incoming: Incoming,
): ExecutionStep[] | Incoming {
  if (!incoming || !current?.length) return incoming
  const currentById = new Map(current.map((step) => [step.id, step]))
  const merged = incoming.map((step) => {
    const known = currentById.get(step.id)
    return known && keepsItsObject(known, step) ? known : step
  })
  const isUnchanged =
    merged.length === current.length && merged.every((step, index) => step === current[index])
  return isUnchanged ? current : merged
}

function keepsItsObject(current: ExecutionStep, incoming: ExecutionStep): boolean {
  if (incoming.status === 'running') {
    // A step that has ended doesn't run again; one that runs only shows its name.
    if (current.status !== 'running') return true
    const { toolName, toolLabel, error } = incoming
    if (current.toolName === toolName && current.toolLabel === toolLabel && current.error === error)
      return true
  }
  return isSameExecutionStep(current, incoming)
}
