/*
 * Decides from the name and raw arguments of an external call whether it may go on. Paths are
 * resolved the way the tool in question would and held against the global boundary, while shell
 * commands are searched for database names and for paths. A refusal is thrown as an error with a
 * text for the caller, and returning means no objection. It has to run before the tool does.
 */
import { isDockerMode } from '#main/base/container.ts'
import { expandHomePath, resolveWorkspacePath } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { assertPathAllowed } from '#main/utils/path-security.ts'
import { findCommandPathOutsideBoundary } from './command-boundary.ts'
import { findDatabaseName, findWrittenDatabaseName } from './database-names.ts'

/**
 * Checks the arguments of a call from another program, as they arrived. No agent's hooks stand before such a call,
 * and it belongs to no tab, so the global boundary holds. The tools check their paths themselves as well.
 */
export async function assertExternalToolPaths(
  toolName: string,
  args: Record<string, unknown>,
): Promise<void> {
  const { workspaceDir } = SystemConfigStore.getInstance().getWorkspaceSettings()
  switch (toolName) {
    case 'bash':
      return assertExternalBashAllowed(args.command, workspaceDir)
    case 'read':
    case 'write':
    case 'edit':
      assertExternalPathAllowed(args.path, '文件路径', workspaceDir)
      // A call with neither content nor edits yields an empty text here, so a plain read passes.
      if (findWrittenDatabaseName(args)) throw new Error('安全限制：禁止写入包含系统数据库文件名的内容')
      return
    case 'image_generation':
    case 'video_generation':
      return assertExternalPathAllowed(args.outputPath, '媒体输出路径')
    case 'browser':
      // The path matters for this action alone. With others it is ignored, even if it points
      // outside.
      if (args.action === 'screenshot') assertExternalPathAllowed(args.screenshotPath, '浏览器截图路径')
      return
    case 'whisper_audio_analysis':
      // An address on the web is no local path and would be refused if resolved as one.
      if (!isWebAddress(args.filePath)) assertExternalPathAllowed(args.filePath, '音频文件路径')
      return
    case 'media_analysis':
      return assertExternalPathAllowed(args.filePath, '媒体文件路径')
  }
}

/** Only the file tools start relative paths from the workspace. */
function assertExternalPathAllowed(value: unknown, label: string, workspaceDir?: string): void {
  // Missing, blank or non-string values are no paths to judge. The executor checks the arguments
  // against the tool's schema afterwards.
  if (typeof value !== 'string' || !value.trim()) return
  // Refuses "$(" and backticks anywhere in the value, before it is resolved.
  if (/\$\(|`/.test(value)) throw new Error(`安全限制：${label} 不允许包含 shell 命令替换`)
  assertPathAllowed(
    workspaceDir ? resolveWorkspacePath(value, workspaceDir) : expandHomePath(value.trim()),
    null,
  )
}

function isWebAddress(value: unknown): boolean {
  // Spaces around the address and capitals in the scheme are accepted.
  return typeof value === 'string' && /^https?:\/\//i.test(value.trim())
}

async function assertExternalBashAllowed(command: unknown, workspaceDir: string): Promise<void> {
  if (typeof command !== 'string' || !command.trim()) return
  const databaseName = findDatabaseName(command)
  if (databaseName) throw new Error(`安全限制：禁止访问敏感系统文件 ${databaseName}`)
  // In a container the path check is skipped. The database names are looked for above this line,
  // so they are refused there too.
  if (isDockerMode()) return

  const outside = await findCommandPathOutsideBoundary(command, workspaceDir, null)
  if (!outside) return
  const { inputPath, resolvedPath, advice } = outside
  // Specific advice, where there is some, replaces the general text with the two paths.
  throw new Error(advice ?? `命令中的路径不在允许的工作目录范围内: ${inputPath}\n解析路径: ${resolvedPath}`)
}
