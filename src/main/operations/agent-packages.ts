/*
 * Serves the page's requests to export an agent to an archive and to import one as a new tab. Both
 * run through `runForPage`, which reports progress and registers the task, so that
 * `stopAgentPackages` can abort it and wait for its end. An import goes on after the unpacking:
 * the tab is created first, since memory and history are stored under its id, and the temporary
 * files are removed last, whether or not that worked.
 */
import type { Gateway } from '#main/base/gateway.ts'
import { requireGateway } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { exportAgent } from '#main/tools/agent-export/agent-export.ts'
import type { PackageWorkOptions } from '#main/tools/agent-export/package-thread.ts'
import {
  cleanupImportedHistorySource,
  getTemporaryFiles,
  importAgent,
} from '#main/tools/agent-import/agent-import.ts'
import type { PreparedHistory } from '#main/tools/agent-import/import-history.ts'
import { writeMemory } from '#main/tools/memory-tool/memory-files.ts'
import { getPageEvents } from '#main/utils/page-events.ts'
import { MAX_WORK_PROMPT_LENGTH } from '#shared/constants/agents.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

/**
 * Holds each task from its start until it has settled, under the controller that can abort it.
 */
const running = new Map<AbortController, Promise<unknown>>()

/** Ends all exports and imports that are under way, and waits until nothing of them is left. */
export async function stopAgentPackages(): Promise<void> {
  // The error given here is the abort reason, and its text is what the page gets as the answer of
  // a stopped export.
  for (const controller of running.keys()) controller.abort(new Error('已停止'))
  // Aborted tasks reject, and `Promise.all` would return at the first rejection while others were
  // still cleaning up. Tasks started after this point are not waited for.
  await Promise.allSettled(running.values())
}

/** For a task that the page may follow and stop. */
async function runForPage<Result>(task: (work: PackageWorkOptions) => Promise<Result>): Promise<Result> {
  const controller = new AbortController()
  // Rounded down, so 100 appears only when all is done: 0.999 gives 99.
  const onProgress = (done: number) =>
    getPageEvents()?.send('agent-package:progress', { percent: Math.floor(done * 100) })
  const work = task({ signal: controller.signal, onProgress })
  // Nothing is awaited between the start and this line, so a stop can't slip in and miss the task.
  running.set(controller, work)
  try {
    return await work
  } finally {
    running.delete(controller)
  }
}

export const agentPackageOperations = {
  'tab:export-agent': answerFailure(async ({ tabId = '', skillNames, savePath, password, ...included }) => {
    // A tab that isn't open has no title here; the name then comes from its stored configuration.
    const title = requireGateway().getTabManager().getTab(tabId)?.title
    const row = SystemConfigStore.getInstance().getTabConfig(tabId)
    const request = {
      name: title || row?.agentName || 'Agent',
      workPrompt: row?.workPrompt ?? '',
      skillNames,
      tabId,
      includeMemory: included.includeMemory === true,
      includeHistory: included.includeHistory === true,
      includeProjectDirectory: included.includeProjectDirectory === true,
      password,
      savePath,
    }
    const zipPath = await runForPage((work) => exportAgent(request, work))
    return { success: true, zipPath, savedPath: zipPath }
  }),

  'tab:import-agent': answerFailure(async ({ zipPath = '', password }) => {
    const gateway = requireGateway()
    // Taken before the unpacking, so that the import can choose a free name, such as `甲/乙 (1)`
    // when `甲/乙` exists.
    const existingTabNames = gateway.getAllTabs().map(({ title }) => title)
    const imported = await runForPage((work) => importAgent({ zipPath, password, existingTabNames }, work))
    try {
      // The prompt comes from the archive and may exceed the limit, so it is cut; an empty one is
      // stored as null.
      const { id, title } = await gateway.createTab({
        title: imported.name,
        boundFolder: imported.projectDirectoryPath,
        workPrompt: imported.workPrompt.slice(0, MAX_WORK_PROMPT_LENGTH) || null,
      })
      // Null means that there is no memory to write, while an empty text is still written.
      if (imported._memoryContent !== null) await writeMemory(imported._memoryContent, id)
      await restoreHistory(gateway, id, imported)
      return {
        success: true,
        tab: { id, title },
        skills: imported.skills,
        skippedSkills: imported.skippedSkills,
        memoryImported: imported.memoryImported,
        historyImported: imported.historyImported,
        projectDirectoryImported: imported.projectDirectoryImported,
        projectDirectoryPath: imported.projectDirectoryPath,
        historyProjectPathReplacement: imported.historyProjectPathReplacement,
      }
    } finally {
      // The history files are copied from their temporary place above, so they may go only now.
      // The page gets its answer after they are gone.
      await Promise.all(getTemporaryFiles(imported).map(cleanupImportedHistorySource))
    }
  }),
} satisfies Group

async function restoreHistory(
  gateway: Gateway,
  tabId: string,
  { _sessionSourcePath, _historySourcePath, _turnCountSourcePath }: PreparedHistory,
): Promise<void> {
  const histories = gateway.getSessionManager()
  // A session directory takes precedence, and the single history file is used only without one.
  // The turn count is independent of both.
  if (_sessionSourcePath) await histories.importSessionDirectory(tabId, _sessionSourcePath)
  else if (_historySourcePath) await histories.importHistoryFile(tabId, _historySourcePath)
  if (_turnCountSourcePath) await histories.importTurnCountFile(tabId, _turnCountSourcePath)
  // Comes last, because the tab can only load what has been put in place before.
  await gateway.getTabManager().loadTabHistory(tabId, true)
}
