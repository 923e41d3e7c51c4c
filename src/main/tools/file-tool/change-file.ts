import { inTurn } from '#main/base/in-turn.ts'
import { canonicalizePathForBoundary } from '#main/base/paths.ts'
import { captureFileSnapshot, createFileChange } from '#main/tools/file-change-capture.ts'
import type { FileChange } from '#types/file-change.ts'

/** Changes a file while no other agent does, and tells what became of it. */
export function changeFile(
  toolCallId: string,
  displayPath: string,
  file: string,
  change: () => Promise<void>,
): Promise<FileChange> {
  return inTurn(canonicalizePathForBoundary(file), async () => {
    const before = captureFileSnapshot(file)
    await change()
    return createFileChange(toolCallId, displayPath, file, before, captureFileSnapshot(file))
  })
}
