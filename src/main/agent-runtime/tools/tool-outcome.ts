import type { ToolResult } from '#main/agent-loop/contract.ts'
import { isAllowedFileDrawerFile } from '#main/utils/file-drawer-path.ts'
import { safeJsonStringify } from '#shared/utils/json.ts'
import type { FileChange } from '#types/file-change.ts'

/** The text that a step shows of a tool's result. Images are left out. */
export function extractResultText(result: unknown): string {
  if (result === undefined || result === null) return ''
  if (typeof result === 'string') return result
  const { content } = result as Partial<ToolResult>
  if (!Array.isArray(content)) return safeJsonStringify(result, true)
  return content.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n')
}

export function isToolErrorResult(result: ToolResult, isError: boolean): boolean {
  return (
    isError ||
    result?.isError === true ||
    result?.details?.success === false ||
    detectErrorInResult(extractResultText(result))
  )
}

const ERROR_PATTERNS = [
  /^error:/im,
  /^错误:/m,
  /permission denied|command not found/i,
  /权限被拒绝|命令未找到|ENOENT|EACCES|EPERM/,
  /exited with code [1-9]/i,
  /^Traceback \(most recent call last\)/m,
  /^ {4}at .+:\d+:\d+/m,
  /^(?:fatal error:|uncaught )/i,
  /^(?:命令安全检查失败|工作目录安全检查失败|安全限制:|命令被拦截:)/,
]

/** Many tools report a failure only by what they say. */
export function detectErrorInResult(text: string): boolean {
  return ERROR_PATTERNS.some((pattern) => pattern.test(text))
}

/** The changes that a tool reports of files which exist and which the tab's user may open. */
export function extractFileChanges(result: ToolResult, sessionId: string): FileChange[] {
  const { fileChanges, fileChange } = result?.details ?? {}
  const candidates: unknown[] = Array.isArray(fileChanges) ? fileChanges : [fileChange]
  return candidates
    .filter(isFileChange)
    .filter(({ filePath }) => isAllowedFileDrawerFile(filePath, sessionId))
}

/** Tools from outside name their details as they like. */
function isFileChange(value: unknown): value is FileChange {
  const change = value as Partial<FileChange> | null | undefined
  return (
    typeof change?.id === 'string' &&
    typeof change.filePath === 'string' &&
    typeof change.before?.exists === 'boolean' &&
    typeof change.after?.exists === 'boolean'
  )
}
