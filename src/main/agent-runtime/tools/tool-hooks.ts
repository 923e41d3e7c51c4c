/*
 * Builds the two hooks that the agent loop runs around each tool call of a tab. The first collects
 * a reason for refusal, from the file or command checks and then from the customer-service rules,
 * and blocks the call if there is one. The second records written files and, for customer-service
 * tabs, filters what the skill manager returned. Apart from the tab's id and folder the hooks keep
 * nothing between calls. They differ on failure: an error in a check stops the call, while an
 * error in recording is swallowed.
 */
import type { AfterToolCallContext, AgentLoopOptions } from '#main/agent-loop/contract.ts'
import type { RuntimeToolHooks } from '#main/agent-runtime/contract.ts'
import { isDockerMode } from '#main/base/container.ts'
import { resolveWorkspacePath } from '#main/base/paths.ts'
import { checkCustomerServiceCall } from '#main/customer-sandbox/customer-sandbox.ts'
import { isCustomerServiceTab, readCustomerRules } from '#main/customer-sandbox/customer-tab.ts'
import { filterSkillResult } from '#main/customer-sandbox/skill-results.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { extractBashMutationPaths } from '#main/tools/bash-mutation-paths.ts'
import { findCommandPathOutsideBoundary } from '#main/tools/command-boundary.ts'
import { findDatabaseName, findWrittenDatabaseName } from '#main/tools/database-names.ts'
import { resolveMutationPath } from '#main/tools/mutation-path.ts'
import {
  getAllowedDirectoriesForTab,
  getSessionAllowedFiles,
  isFullAccessEnabled,
  isPathAllowedForTab,
  isSensitivePath,
  runWithPathSecuritySession,
} from '#main/utils/path-security.ts'
import type { RecentFileAction } from '#types/config.ts'
import { getToolOutputFilePath, isToolOutputFile } from './tool-guard.ts'

/** The tab whose agent the hooks belong to. */
export interface HookedTab {
  sessionId: string
  /** Where relative paths start. */
  workspaceDir: string
}

type ToolArguments = Record<string, unknown>

/**
 * Decides before each tool call whether it may run. All settings are read at every call, so a changed boundary holds
 * from the next one on. When a read fails the hook fails, and the call doesn't run.
 */
export function createBeforeToolCall(
  tab: HookedTab,
  assertCallAllowed?: RuntimeToolHooks['beforeToolCall'],
): NonNullable<AgentLoopOptions['beforeToolCall']> {
  return async ({ toolCall, args }) => {
    // Comes first and refuses by throwing, so nothing below runs for a tool that may no longer be
    // called.
    await assertCallAllowed?.(toolCall.name)
    const reason = await findRefusal(tab, toolCall.name, (args ?? {}) as ToolArguments)
    return reason === undefined ? undefined : { block: true, reason }
  }
}

async function findRefusal(
  tab: HookedTab,
  toolName: string,
  args: ToolArguments,
): Promise<string | undefined> {
  let refusal: string | undefined
  if (toolName === 'read' || toolName === 'write' || toolName === 'edit') {
    // A refused path wins over refused text. Reading writes nothing, so its text isn't checked.
    refusal = checkFilePath(tab, args.path) ?? (toolName === 'read' ? undefined : checkWrittenText(args))
  } else if (toolName === 'bash' && typeof args.command === 'string' && args.command) {
    refusal = await checkCommand(tab, args.command)
  }
  // The customer rules can only add refusals. They are asked for every tool, also for those
  // without a check above, and only when nothing has refused the call yet.
  if (refusal !== undefined || !isCustomerServiceTab(tab.sessionId)) return refusal
  return checkCustomerServiceCall(toolName, args, readCustomerRules(tab.sessionId, tab.workspaceDir))
}

function checkFilePath({ sessionId, workspaceDir }: HookedTab, path: unknown): string | undefined {
  if (typeof path !== 'string' || !path) return undefined
  const resolved = resolveWorkspacePath(path, workspaceDir)
  // Comes before the boundary check, because full access widens the boundary but must not open
  // these files.
  if (isSensitivePath(resolved)) return `安全限制：禁止访问敏感系统文件 ${path}`
  if (isPathAllowedForTab(resolved, sessionId)) return undefined
  return `路径不在允许的工作目录范围内: ${path}\n${describeBoundary(sessionId, resolved)}`
}

function checkWrittenText(args: ToolArguments): string | undefined {
  const name = findWrittenDatabaseName(args)
  // Without a match `name` is passed on as it is, and undefined means no refusal.
  return name && `安全限制：禁止写入包含敏感文件名 ${name} 的内容`
}

async function checkCommand(
  { sessionId, workspaceDir }: HookedTab,
  command: string,
): Promise<string | undefined> {
  // Must stay above the early return below: the databases are closed to commands even in a
  // container or with full access.
  const name = findDatabaseName(command)
  if (name) return `安全限制：禁止访问敏感系统文件 ${name}`
  if (isDockerMode() || isFullAccessEnabled(sessionId)) return undefined

  const disallowed = await findCommandPathOutsideBoundary(command, workspaceDir, sessionId)
  if (!disallowed) return undefined
  // Advice is set when part of the command couldn't be checked, as with `| sh`; there is then no
  // single path to report.
  if (disallowed.advice) return disallowed.advice
  const boundary = describeBoundary(sessionId, disallowed.resolvedPath)
  return `命令中的路径不在允许的工作目录范围内: ${disallowed.inputPath}\n${boundary}`
}

function describeBoundary(sessionId: string, resolvedPath: string): string {
  const listPaths = (paths: string[]) => paths.map((path) => `  - ${path}`)
  const files = getSessionAllowedFiles(sessionId)
  // The entries are joined by line breaks, so the first folder follows the colon on the same line
  // and the others start lines of their own.
  const listing = [
    ...listPaths(getAllowedDirectoriesForTab(sessionId)),
    ...(files.length > 0 ? ['用户附件与引用文件:', ...listPaths(files)] : []),
  ]
  return `解析路径: ${resolvedPath}\n允许的工作目录和文件: ${listing.join('\n')}`
}

/** Records after each tool call which files it wrote, and corrects what the model gets to see of the result. */
export function createAfterToolCall(tab: HookedTab): NonNullable<AgentLoopOptions['afterToolCall']> {
  return async (context) => {
    try {
      // Runs before the error check, so the files of a failed call are recorded too. The `try`
      // covers this step alone; a failure in the filtering below still rejects the hook.
      recordRecentFiles(tab, context)
    } catch {
      // The list is a convenience; the call's result stands without it.
    }
    const { toolCall, args, result } = context
    // The loop itself marks only calls whose tool threw.
    if (result.isError) return { isError: true }
    if (toolCall.name !== 'skill_manager' || !isCustomerServiceTab(tab.sessionId)) return undefined
    // Read again at each call, so a changed whitelist holds for the next result.
    const { skillWhitelist } = readCustomerRules(tab.sessionId, tab.workspaceDir)
    return filterSkillResult((args as ToolArguments)?.action, result, skillWhitelist)
  }
}

function recordRecentFiles(
  { sessionId, workspaceDir }: HookedTab,
  { toolCall: { name }, args, result }: AfterToolCallContext,
): void {
  // Drops whatever isn't a string, such as the undefined path of a result that names no file.
  const record = (file: unknown, action: RecentFileAction) => {
    if (typeof file === 'string') SystemConfigStore.getInstance().upsertRecentFile(sessionId, file, action)
  }
  const { path, file_path, command } = (args ?? {}) as ToolArguments

  if (name === 'write' || name === 'edit') {
    const file = path || file_path
    if (typeof file !== 'string' || !file) return
    // `resolveMutationPath` isn't given a session id, so the call is wrapped to run under this
    // tab's session.
    record(
      runWithPathSecuritySession(sessionId, () => resolveMutationPath(file, workspaceDir)),
      name,
    )
  } else if (isToolOutputFile(name)) {
    record(getToolOutputFilePath(result), 'write')
  } else if (name === 'bash') {
    const { fileChange, fileChanges } = result.details ?? {}
    // Takes a list or a single change; with neither, the filter removes the undefined and leaves
    // an empty list.
    const changes = Array.isArray(fileChanges) ? fileChanges : [fileChange].filter(Boolean)
    for (const { filePath, status } of changes) record(filePath, status === 'added' ? 'write' : 'edit')
    // The command text is only searched for paths when the result recorded no changes. Those
    // records carry a status, whereas a path from the text is always entered as `write`.
    if (changes.length > 0 || typeof command !== 'string') return
    for (const file of extractBashMutationPaths(command, workspaceDir)) record(file, 'write')
  }
}
