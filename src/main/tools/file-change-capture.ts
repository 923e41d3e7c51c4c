import { readFileSync, statSync } from 'node:fs'
import { compareSnapshots } from '#shared/file-change.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import type { FileChange, FileSnapshot } from '#types/file-change.ts'

// Both keep the histories small, which carry the texts along.
const MAX_SNAPSHOT_BYTES = 1024 * 1024
const MAX_SNAPSHOT_LINES = 5000

/**
 * Checks no boundary: the caller has. Never fails: whatever can't be captured is told in the snapshot. Files this small
 * are quickest read at once.
 */
export function captureFileSnapshot(filePath: string): FileSnapshot {
  let known: FileSnapshot = { exists: false, size: 0 }
  try {
    const status = statSync(filePath)
    known = { exists: true, size: status.size, modifiedAt: status.mtimeMs }
    if (!status.isFile()) return { ...known, limitation: 'read-error', error: '目标不是普通文件' }
    if (status.size > MAX_SNAPSHOT_BYTES) return { ...known, limitation: 'too-large' }
    return { ...known, ...readText(filePath) }
  } catch (error) {
    const isMissing = !known.exists && (error as NodeJS.ErrnoException).code === 'ENOENT'
    return isMissing ? known : { ...known, limitation: 'read-error', error: getErrorMessage(error) }
  }
}

function readText(filePath: string): Pick<FileSnapshot, 'lineCount' | 'content' | 'limitation'> {
  const bytes = readFileSync(filePath)
  if (bytes.includes(0)) return { limitation: 'binary' }
  const content = bytes.toString()
  const lineCount = content ? content.split('\n').length : 0
  return lineCount > MAX_SNAPSHOT_LINES ? { lineCount, limitation: 'too-many-lines' } : { lineCount, content }
}

/** `sequence` tells the changes of one call apart. */
export function createFileChange(
  toolCallId: string,
  displayPath: string,
  filePath: string,
  before: FileSnapshot,
  after: FileSnapshot,
  sequence = 0,
): FileChange {
  const createdAt = Date.now()
  return {
    id: `${toolCallId}-${createdAt}${sequence > 0 ? `-${sequence}` : ''}`,
    toolCallId,
    filePath,
    displayPath,
    before,
    after,
    ...compareSnapshots(before, after),
    createdAt,
  }
}
