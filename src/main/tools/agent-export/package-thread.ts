import { runInThread } from '#main/base/run-in-thread.ts'

/** How far the work in a thread is, for those outside it: what is done, and all there is, in bytes. */
export type SharedProgress = Float64Array<SharedArrayBuffer>

export interface PackageWorkOptions {
  signal?: AbortSignal
  /** Gets a part of 1. */
  onProgress?: (done: number) => void
}

const CHECK_INTERVAL = 250

/** Packs or unpacks in a thread of its own, which ends with a cancel, or when nothing has moved for the given time. */
export async function runPackageThread<Answer>(
  script: URL,
  task: object,
  { maxSilence, silenceText }: { maxSilence: number; silenceText: string },
  { signal, onProgress }: PackageWorkOptions = {},
): Promise<Answer> {
  const progress: SharedProgress = new Float64Array(new SharedArrayBuffer(16))
  const silence = new AbortController()
  let lastDone = 0
  let silentTime = 0
  const timer = setInterval(() => {
    const [done = 0, total = 0] = progress
    silentTime = done === lastDone ? silentTime + CHECK_INTERVAL : 0
    if (done !== lastDone && total > 0) onProgress?.(Math.min(done / total, 1))
    lastDone = done
    if (silentTime >= maxSilence) silence.abort(new Error(silenceText))
  }, CHECK_INTERVAL)
  try {
    const stop = AbortSignal.any([silence.signal, ...(signal ? [signal] : [])])
    return await runInThread<Answer>(script, { ...task, progress }, stop)
  } finally {
    clearInterval(timer)
  }
}
