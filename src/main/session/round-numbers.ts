import type { SessionMessage } from '#main/base/session-message.ts'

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

/** The number after which the next question of a history is counted. */
export async function findHighestRound(messages: AsyncIterable<SessionMessage>): Promise<number> {
  let highest = 0
  let questions = 0
  for await (const { role, roundN } of messages) {
    if (typeof roundN === 'number') highest = Math.max(highest, roundN)
    if (role === 'user') questions++
  }
  return Math.max(highest, questions)
}
