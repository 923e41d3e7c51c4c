import type { SessionMessage } from '#main/base/session-message.ts'
import { readHistory, readHistoryBackward, type Shard } from './history-shards.ts'
import { numberRounds } from './round-numbers.ts'

/** Which rounds are wanted. */
export interface RoundSelection {
  maxRounds: number
  /** Leaves out the questions without an answer. */
  answeredOnly: boolean
}

/** The newest rounds in order. Reads the history from its end, and no further than needed. */
export async function readRecentRounds(
  folder: string,
  shards: Shard[],
  selection: RoundSelection,
): Promise<SessionMessage[]> {
  const { maxRounds, answeredOnly } = selection
  /** By round number, the newest line first. */
  const rounds = new Map<number, SessionMessage[]>()
  for await (const message of readHistoryBackward(folder, shards)) {
    if (!isTalk(message)) continue
    const { roundN } = message
    if (typeof roundN !== 'number') return readRecentRoundsByPosition(folder, shards, selection)

    const round = rounds.get(roundN)
    if (round) {
      round.push(message)
      continue
    }
    rounds.set(roundN, [message])
    if (rounds.size > maxRounds + 1) {
      const lowest = Math.min(...rounds.keys())
      rounds.delete(lowest)
      if (lowest === roundN) break
    }
  }
  return [...rounds]
    .filter(([, round]) => round.some(isQuestion) && (!answeredOnly || round.some(isAnswer)))
    .sort(([a], [b]) => a - b)
    .slice(-maxRounds)
    .flatMap(([, round]) => round.reverse())
}

/**
 * For histories from elsewhere whose lines carry no round numbers: a round begins with each question. The numbers that
 * the lines get here are those by which a round is deleted.
 */
async function readRecentRoundsByPosition(
  folder: string,
  shards: Shard[],
  { maxRounds, answeredOnly }: RoundSelection,
): Promise<SessionMessage[]> {
  let rounds: SessionMessage[][] = []
  const selectRounds = () => rounds.filter((round) => !answeredOnly || round.some(isAnswer)).slice(-maxRounds)
  for await (const message of numberRounds(readHistory(folder, shards))) {
    if (!isTalk(message)) continue
    const current = rounds.at(-1)
    if (current && !isQuestion(message)) current.push(message)
    else rounds = [...selectRounds(), [message]]
  }
  return selectRounds().flat()
}

function isQuestion({ role }: SessionMessage): boolean {
  return role === 'user'
}

function isAnswer({ role }: SessionMessage): boolean {
  return role === 'assistant'
}

function isTalk(message: SessionMessage): boolean {
  return isQuestion(message) || isAnswer(message)
}
