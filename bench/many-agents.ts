// Twenty agents answer at once while another one's long history is opened, beside a single agent. Aims: no pause of the
// event loop over 50 ms, and no answer that waits for another agent's disk work.
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as sleep } from 'node:timers/promises'
import type { SessionMessage } from '#main/base/session-message.ts'
import { Gateway } from '#main/gateway/gateway.ts'
import { PageEvents } from '#main/utils/page-events.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import { measureBesideModelService, now, type Surroundings } from './support/beside-model-service.ts'

/**
 * Measures how long a text takes from the model service to the gateway's stream event, and how
 * long the event loop stands still, first with one agent and then with all of them. Each scripted
 * answer begins with the time at which it was made, and the listener subtracts that from its own
 * clock. In the middle of each round of answers, a long history of a separate tab is loaded. Both
 * measurements use the same gateway and the same history, so only the number of agents differs.
 */
const AGENTS = 20
const ROUNDS = 5
const HISTORY_ROUNDS = 100
const PIECES = 40
const PIECE_INTERVAL_MS = 25

interface Measurement {
  /** From the service's first text to the event with it: the median and the longest. */
  firstChunk: number
  slowestFirstChunk: number
  longestPause: number
}

// Runs before the lines below it, so constants that the functions use must stand above; the
// functions themselves are hoisted.
await measureBesideModelService(answer, measure)

/** Begins with the time. */
function answer(): ScriptedAnswer {
  // 40 pieces at intervals of 25 ms let an answer stream for about a second, long enough for the
  // history to be loaded meanwhile.
  const rest = Array.from({ length: PIECES }, () => [{ wait: PIECE_INTERVAL_MS }, 'word '])
  return [`${now()} `, ...rest.flat()]
}

async function measure({ print }: Surroundings): Promise<void> {
  const gateway = new Gateway(new PageEvents())
  const tabIds: string[] = []
  for (let agent = 0; agent < AGENTS; agent++)
    tabIds.push((await gateway.createTab({ title: `${agent}` })).id)
  const reader = (await gateway.createTab({ title: 'History' })).id
  await gateway
    .getSessionManager()
    .appendMessages(reader, Array.from({ length: HISTORY_ROUNDS }, createRound).flat())

  // Agents are built with their first message, which isn't measured.
  await answerAll(gateway, tabIds)
  const single = await measureAnswers(gateway, tabIds.slice(0, 1), reader)
  const many = await measureAnswers(gateway, tabIds, reader)
  print(compare('first text → first chunk, median', single.firstChunk, many.firstChunk))
  print(compare('first text → first chunk, slowest', single.slowestFirstChunk, many.slowestFirstChunk))
  print(compare('longest pause of the event loop', single.longestPause, many.longestPause))
  await gateway.destroyAsync()
}

function createRound(_: unknown, round: number): SessionMessage[] {
  // Each result has 9,300 characters, so 60 steps make 558,000 a round, and 100 rounds about 56
  // million.
  const executionSteps = Array.from({ length: 60 }, (_step, number) => ({
    id: `call_${round}_${number}`,
    toolName: 'read',
    status: 'success' as const,
    timestamp: 0,
    result: 'const value = compute(1, 2, 3)\n'.repeat(300),
  }))
  return [
    { role: 'user', content: 'Go on.', timestamp: 0 },
    { role: 'assistant', content: 'Done.', timestamp: 0, executionSteps },
  ]
}

async function answerAll(gateway: Gateway, tabIds: string[]): Promise<void> {
  await Promise.all(tabIds.map((tabId) => gateway.handleSendMessage('Go on', tabId)))
}

async function measureAnswers(gateway: Gateway, tabIds: string[], reader: string): Promise<Measurement> {
  const delays: number[] = []
  const pauses = monitorEventLoopDelay({ resolution: 1 })
  gateway.on('message_stream', ({ role, content }) => {
    // Only the first piece starts with a number. The later ones, "word ", parse to NaN, which
    // isn't greater than 0, and are passed over.
    const sentAt = Number.parseFloat(content)
    if (!role && sentAt > 0) delays.push(now() - sentAt)
  })
  pauses.enable()
  for (let round = 0; round < ROUNDS; round++) {
    const answers = answerAll(gateway, tabIds)
    // Half of 40 × 25 ms, so the history is opened 500 ms into the answers.
    await sleep((PIECES * PIECE_INTERVAL_MS) / 2)
    await gateway.getTabManager().loadTabHistory(reader, true)
    await answers
  }
  pauses.disable()
  // Otherwise the listener of the first measurement would still be collecting during the second.
  gateway.removeAllListeners('message_stream')
  // With 5 rounds, one agent gives 5 delays and twenty give 100, so the medians are at index 2 and
  // 50. The histogram counts in nanoseconds, hence the division by a million.
  delays.sort((one, other) => one - other)
  return {
    firstChunk: delays[Math.floor(delays.length / 2)]!,
    slowestFirstChunk: delays.at(-1)!,
    longestPause: pauses.max / 1e6,
  }
}

function compare(label: string, single: number, many: number): string {
  // Sets many agents against one: 12 ms beside 4 ms prints × 3.0.
  return `${label}: ${many.toFixed(0)} ms with ${AGENTS} agents, ${single.toFixed(0)} ms with one (× ${(many / single).toFixed(1)})`
}
