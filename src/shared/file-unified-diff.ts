/*
 * Builds the patch body with the `diff` library and puts git's own header line before it, using
 * one cleaned path for both sides.
 */
import { createTwoFilesPatch, FILE_HEADERS_ONLY } from 'diff'

/** A git-style patch of one file. The labels stand behind the file names. */
export function createFileUnifiedDiff(
  path: string,
  beforeText: string,
  afterText: string,
  beforeLabel: string,
  afterLabel: string,
): string {
  const patchPath = toPatchPath(path)
  const oldName = `a/${patchPath}`
  const newName = `b/${patchPath}`
  const patch = createTwoFilesPatch(oldName, newName, beforeText, afterText, beforeLabel, afterLabel, {
    context: 4,
    headerOptions: FILE_HEADERS_ONLY,
  })
  return `diff --git ${oldName} ${newName}\n${patch}`
}

function toPatchPath(path: string): string {
  // Backslashes turn into slashes first, so that leading ones are stripped too. The colon and
  // space of `C:\proj\a b.txt` become underscores: `C_/proj/a_b.txt`.
  const plain = path
    .replaceAll('\\', '/')
    .replace(/^\/+/, '')
    .replace(/[^A-Za-z0-9._/-]/g, '_')
  return plain || 'file'
}
