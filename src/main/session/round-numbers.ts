import { parseLine } from '#main/base/history-lines.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { readHistory, readHistoryBackward, type Shard } from './history-shards.ts'

// Rounds ascend through a history. Only questions from elsewhere, or of older versions, lack their numbers.

interface RoundsSoFar {
  highest: number
  lastQuestion: number
}

/** Gives the lines without a round number the one that their place in the whole history implies. */
export async function* numberRounds(messages: AsyncIterable<SessionMessage>): AsyncGenerator<SessionMessage> {
  const rounds: RoundsSoFar = { highest: 0, lastQuestion: 0 }
  for await (const message of messages) yield repairImportedMessage(message, rounds)
}

function repairImportedMessage(message: SessionMessage, rounds: RoundsSoFar): SessionMessage {
  let { roundN } = message
  if (typeof roundN !== 'number') {
    if (message.role === 'user') roundN = rounds.highest + 1
    else if (message.role === 'assistant' && rounds.lastQuestion > 0) roundN = rounds.lastQuestion
    else return message
  }
  rounds.highest = Math.max(rounds.highest, roundN)
  if (message.role === 'user') rounds.lastQuestion = roundN
  return { ...message, roundN }
}

/** The same for histories from elsewhere, whose numbers may also fall: from there on the place decides. */
export async function* orderRounds(messages: AsyncIterable<SessionMessage>): AsyncGenerator<SessionMessage> {
  let highest = 0
  let isAscending = true
  for await (const message of numberRounds(messages)) {
    const { role, roundN } = message
    if (roundN === undefined) {
      yield message
      continue
    }
    isAscending &&= roundN >= highest
    if (isAscending) highest = roundN
    else if (role === 'user') highest++
    yield { ...message, roundN: highest }
  }
}

/** The number after which the next question of a history is counted. Reads back to the newest question. */
export async function findHighestRound(folder: string, shards: Shard[]): Promise<number> {
  let highest = 0
  for await (const { role, roundN } of readHistoryBackward(folder, shards)) {
    if (typeof roundN === 'number') highest = Math.max(highest, roundN)
    else if (role === 'user') return countRounds(readHistory(folder, shards))
    if (role === 'user') break
  }
  return highest
}

async function countRounds(messages: AsyncIterable<SessionMessage>): Promise<number> {
  let highest = 0
  for await (const { roundN = 0 } of numberRounds(messages)) highest = Math.max(highest, roundN)
  return highest
}

/** As the store ends its lines. The number can't be that of a step: another brace would follow. */
const LINE_END = /"roundN":(\d+)\}$/
const LINE_END_BYTES = 32

/** The round of a stored line: 0 when it belongs to none, nothing for a question that lacks its number. */
export function readRound(line: Buffer): number | undefined {
  const known = LINE_END.exec(line.subarray(-LINE_END_BYTES).toString('latin1'))
  if (known) return Number(known[1])
  const message = parseLine(line)
  if (typeof message?.roundN === 'number') return message.roundN
  return message?.role === 'user' ? undefined : 0
}

/** Without this the newest question needn't have the highest number. */
export async function areRoundsAscending(lines: AsyncIterable<Buffer>): Promise<boolean> {
  let highest = 0
  for await (const line of lines) {
    const round = readRound(line) ?? -1
    if (round !== 0 && round < highest) return false
    highest = Math.max(highest, round)
  }
  return true
}
