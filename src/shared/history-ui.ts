import type { ExecutionStep } from '#types/execution-step.ts'
import type { HistoryFilePatch } from '#types/file-change.ts'
import { type MessageWithSteps, withFileChanges } from './file-change.ts'

/** Longer step texts stay in the stored history; sending them to the page with every list would slow it down. */
const MAX_STEP_TEXT_LENGTH = 12_000

/** Answers the very same list when no text is too long. */
export function compactHistorySteps(steps: ExecutionStep[] | undefined): ExecutionStep[] | undefined {
  if (!steps?.some((step) => isTooLong(step.result) || isTooLong(step.error))) return steps
  return steps.map((step) => {
    const { result, error } = step
    if (!isTooLong(result) && !isTooLong(error)) return step
    return {
      ...step,
      ...(isTooLong(result) && { result: cutText(result) }),
      ...(isTooLong(error) && { error: cutText(error) }),
    }
  })
}

function isTooLong(text: string | undefined): text is string {
  return (text?.length ?? 0) > MAX_STEP_TEXT_LENGTH
}

function cutText(text: string): string {
  const length = text.length.toLocaleString('en-US')
  return `${text.slice(0, MAX_STEP_TEXT_LENGTH)}\n…\n[UI 历史展示已截断，完整工具结果仍保留在 JSONL 历史中；原始长度 ${length} 字符]`
}

export function applyHistoryFilePatches<Message extends MessageWithSteps & { id: string }>(
  messages: Message[],
  patches: HistoryFilePatch[],
): Message[] {
  const patchesById = new Map(patches.map((patch) => [patch.id, patch]))
  return messages.map((message) => {
    const patch = patchesById.get(message.id)
    if (!patch || !message.executionSteps) return message
    const changesByStep = new Map(patch.steps.map((step) => [step.id, step.fileChanges]))
    const executionSteps = message.executionSteps.map((step) =>
      changesByStep.has(step.id) ? withFileChanges(step, changesByStep.get(step.id)) : step,
    )
    return { ...message, executionSteps }
  })
}

/** A late update of a saved message must not bring back file changes from before their compaction. */
export function persistedHistorySteps(
  incomingSteps: ExecutionStep[] | undefined,
  savedSteps: ExecutionStep[] | undefined,
): ExecutionStep[] | undefined {
  const savedById = new Map(savedSteps?.map((step) => [step.id, step]))
  const steps = incomingSteps?.map((step) => {
    const saved = savedById.get(step.id)
    if (!saved) return step
    const { fileChange, fileChanges } = saved
    return {
      ...withFileChanges(step),
      ...(fileChange && { fileChange }),
      ...(fileChanges && { fileChanges }),
    }
  })
  return compactHistorySteps(steps)
}
