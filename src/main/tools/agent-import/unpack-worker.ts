// Unpacks in a thread of its own: the host goes on answering meanwhile, whatever the archive holds.
import { parentPort, workerData } from 'node:worker_threads'
import type { SharedProgress } from '#main/tools/agent-export/package-thread.ts'
import { releaseMemory } from '#main/tools/agent-export/release-memory.ts'
import { type UnpackOptions, unpackArchive } from './unpack-archive.ts'

export type UnpackTask = Pick<UnpackOptions, 'archive' | 'folder' | 'password'>

const { progress, ...task }: UnpackTask & { progress: SharedProgress } = workerData
await unpackArchive({
  ...task,
  onSize(bytes) {
    progress[1] = bytes
  },
  onBytes(count) {
    progress[0]! += count + 1
  },
})
releaseMemory()
parentPort?.postMessage(undefined)
