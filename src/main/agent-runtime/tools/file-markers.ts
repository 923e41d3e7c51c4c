/*
 * Builds the markers that link an answer to the files of a tool call. For the writing tools the
 * recorded changes are used, or else a guess from the call's parameters; for tools that produce an
 * output file the path comes from the result. Either way a file must pass the drawer check for the
 * session.
 */
import type { ToolResult } from '#main/agent-loop/contract.ts'
import type { StepStart } from '#main/agent-runtime/answer/execution-steps.ts'
import { isAllowedFileDrawerFile } from '#main/utils/file-drawer-path.ts'
import { formatFileChangeMarker } from '#shared/file-change-marker.ts'
import type { FileChange } from '#types/file-change.ts'
import { getToolOutputFilePath, isToolOutputFile } from './tool-guard.ts'

const FILE_TOOLS = ['write', 'edit', 'bash']
/** An answer shows these by itself. */
const MEDIA_FILE = /\.(?:png|jpe?g|gif|webp|bmp|svg|mp4|mov|webm|mkv|avi|m4v)$/i

/** The markers of the files that a successful call has produced or changed. */
export function createFileMarkers(
  { id, toolName, params }: StepStart,
  result: ToolResult,
  fileChanges: FileChange[],
  sessionId: string,
): string[] {
  if (FILE_TOOLS.includes(toolName)) {
    const changes = fileChanges.length > 0 ? fileChanges : guessFileChange(toolName, params)
    return changes
      .filter(({ filePath }) => isAllowedFileDrawerFile(filePath, sessionId) && !MEDIA_FILE.test(filePath))
      .map(({ filePath, status }) => {
        // The `write` tool gives `write` even for a file that existed before. For the other tools
        // any status but `added` gives `edit`.
        const action = status === 'added' || toolName === 'write' ? 'write' : 'edit'
        return formatFileChangeMarker(action, id, filePath)
      })
  }
  // `file` is false or undefined when a condition fails, and no marker follows. The media filter
  // isn't applied on this path.
  const file = isToolOutputFile(toolName) && result.details?.success === true && getToolOutputFilePath(result)
  return file && isAllowedFileDrawerFile(file, sessionId) ? [formatFileChangeMarker('write', id, file)] : []
}

/** A call without a record of its changes still names its file. */
function guessFileChange(
  toolName: string,
  params: StepStart['params'],
): Pick<FileChange, 'filePath' | 'status'>[] {
  const filePath = params?.path || params?.file_path
  if (typeof filePath !== 'string') return []
  return [{ filePath, status: toolName === 'write' ? 'added' : 'modified' }]
}
