/** Shared by all stores of the process: after a reload of the workspace two of them can cover the same folder. */
const lastInLine = new Map<string, Promise<void>>()

/** Runs the tasks of one folder one after the other, in the order in which they asked. Not re-entrant. */
export async function withFolderLock<T>(folder: string, task: () => Promise<T>): Promise<T> {
  const previous = lastInLine.get(folder)
  const { promise: finished, resolve: finish } = Promise.withResolvers<void>()
  lastInLine.set(folder, finished)
  await previous
  try {
    return await task()
  } finally {
    if (lastInLine.get(folder) === finished) lastInLine.delete(folder)
    finish()
  }
}
