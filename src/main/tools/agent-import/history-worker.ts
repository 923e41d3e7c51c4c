// Rewrites a history in a thread of its own: a single line may hold many megabytes.
import { statSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import type { SharedProgress } from '#main/tools/agent-export/package-thread.ts'
import { releaseMemory } from '#main/tools/agent-export/release-memory.ts'
import type { PathReplacement } from './project-path-replacement.ts'
import { copyHistoryShard } from './rewrite-history.ts'

export interface HistoryTask {
  files: { source: string; target: string }[]
  pairs: PathReplacement[]
  newProjectPath: string
}

const { files, pairs, newProjectPath, progress }: HistoryTask & { progress: SharedProgress } = workerData
/**
 * One count for each pair, in the same order, shared by all files and sent back as the answer.
 */
const counts = pairs.map(() => 0)
// Set before the copying starts, since runPackageThread reports no progress while the total is 0.
progress[1] = files.reduce((sum, { source }) => sum + statSync(source).size, 0)
// One file after another, as all of them add to the same counts.
for (const { source, target } of files) {
  await copyHistoryShard(source, target, pairs, counts, newProjectPath, (count) => {
    progress[0]! += count
  })
}
releaseMemory()
parentPort?.postMessage(counts)
