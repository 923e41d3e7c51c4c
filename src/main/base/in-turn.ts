const lastInLine = new Map<string, Promise<unknown>>()

/** Runs the tasks that concern one thing one after the other, in the order in which they asked. Not re-entrant. */
export async function inTurn<T>(name: string, task: () => Promise<T>): Promise<T> {
  const previous = lastInLine.get(name)
  const turn = (previous ?? Promise.resolve()).then(task, task)
  lastInLine.set(name, turn)
  try {
    return await turn
  } finally {
    if (lastInLine.get(name) === turn) lastInLine.delete(name)
  }
}
