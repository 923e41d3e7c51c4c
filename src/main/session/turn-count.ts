import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { replaceFile } from '#main/base/durable-files.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('SessionStore')

/** The runtime trims a window of at least so many rounds … */
const FULL_WINDOW_ROUNDS = 20
/** … to so many. */
const TRIMMED_WINDOW_ROUNDS = 15

export function getTurnCountFile(folder: string): string {
  return path.join(folder, 'turn-count.json')
}

/** How many questions the context window of the tab's agent holds. */
export async function readTurnCount(folder: string): Promise<number> {
  try {
    const { userTurns } = JSON.parse(await readFile(getTurnCountFile(folder), 'utf8'))
    return typeof userTurns === 'number' ? userTurns : 0
  } catch {
    return 0
  }
}

/** The count only falls when the window was trimmed: any lower value comes from a runtime that is behind. */
export async function writeTurnCount(
  folder: string,
  userTurns: number,
  allowPruneReset: boolean,
): Promise<void> {
  const stored = await readTurnCount(folder)
  const isTrimmed = allowPruneReset && userTurns === TRIMMED_WINDOW_ROUNDS && stored >= FULL_WINDOW_ROUNDS
  if (userTurns < stored && !isTrimmed) {
    logger.warn(`⚠️ 忽略轮次回退: ${stored} -> ${userTurns}`)
    return
  }
  await replaceFile(getTurnCountFile(folder), JSON.stringify({ userTurns }))
}
