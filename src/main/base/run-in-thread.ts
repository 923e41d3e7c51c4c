import { Worker } from 'node:worker_threads'

/** The host's own thread gives back what a thread had used, all at once: with more, everything would stand still. */
const resourceLimits = { maxYoungGenerationSizeMb: 16 }

/** The first message of a script that runs in a thread of its own. A cancel ends the thread, whatever it does. */
export async function runInThread<Answer>(
  script: URL,
  workerData: unknown,
  signal?: AbortSignal,
): Promise<Answer> {
  signal?.throwIfAborted()
  const { promise, resolve, reject } = Promise.withResolvers<Answer>()
  const thread = new Worker(script, { workerData, resourceLimits })
  const stop = () => reject(signal?.reason)
  signal?.addEventListener('abort', stop)
  thread.on('message', resolve)
  thread.on('error', reject)
  try {
    return await promise
  } finally {
    signal?.removeEventListener('abort', stop)
    await thread.terminate()
  }
}
