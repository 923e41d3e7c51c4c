import { resolveWorkspacePath } from '#main/base/paths.ts'
import { assertPathAllowed } from '#main/utils/path-security.ts'

/** Where a file tool's path leads. Fails when the tab bound for path checks may not go there. */
export function resolveMutationPath(filePath: string, workspaceDir: string): string {
  const resolved = resolveWorkspacePath(filePath, workspaceDir)
  assertPathAllowed(resolved)
  return resolved
}
