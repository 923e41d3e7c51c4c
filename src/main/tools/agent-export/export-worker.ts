// Packs in a thread of its own: the host goes on answering meanwhile, whatever there is to pack.
import { parentPort, workerData } from 'node:worker_threads'
import { findPackageFiles, type PackageContent } from './package-files.ts'
import type { SharedProgress } from './package-thread.ts'
import { releaseMemory } from './release-memory.ts'
import { writeArchive } from './write-archive.ts'

export interface ExportTask {
  target: string
  contents: PackageContent[]
  skipped: string[]
  password: string | undefined
}

const { target, contents, skipped, password, progress }: ExportTask & { progress: SharedProgress } =
  workerData
const count = (bytes: number) => {
  progress[0]! += bytes
}
// Each file counts as one byte more, so that empty ones and the search for them move too.
const files = findPackageFiles(contents, skipped, () => count(1))
progress[1] = files.reduce((sum, { size }) => sum + size + 1, 0)
await writeArchive(target, files, password, count)
releaseMemory()
parentPort?.postMessage(files.length)
