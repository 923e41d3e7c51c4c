// The HTTP API beside the agent and the model service behind it. Aims: until the first text, HTTP takes 10 ms at most;
// with fifty callers at once on ten agents, none gets another's answer.
import { setTimeout as sleep } from 'node:timers/promises'
import OpenAI from 'openai'
import { getAgentApiInfo, startAgentApiServer, stopAgentApiServer } from '#main/agent-api/server.ts'
import { Gateway } from '#main/gateway/gateway.ts'
import { PageEvents } from '#main/utils/page-events.ts'
import type { ModelRequest } from '#test/support/model-server/model-service.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import type { StreamEvent } from '#types/stream-event.ts'
import { measureBesideModelService, type Surroundings } from './support/beside-model-service.ts'

/**
 * Times the first text of an answer by three routes in turn: over the HTTP API, through the
 * gateway in the same process, and straight from the model service. Then it sends many questions
 * at once and counts the answers that don't match. The scripted model repeats the question it was
 * asked, which lets a caller recognise its own answer. One gateway and one API server serve the
 * whole run and are stopped at its end.
 */
const ROUNDS = 30
const AGENTS = 10
const CALLERS = 50
const ANSWER_TIME_MS = 50

// The constants must stand above this call: functions are hoisted, but a const below the await
// would still be uninitialised while they run.
await measureBesideModelService(answer, measure)

/** Repeats the last question. */
function answer({ body }: ModelRequest): ScriptedAnswer {
  // A body can hold earlier questions too, so the last match counts. Question 7 comes back as
  // "question 7", then a full stop 50 ms later.
  const questions = JSON.stringify(body).match(/question \d+/g)
  return [questions?.at(-1) ?? '', { wait: ANSWER_TIME_MS }, '.']
}

async function measure({ url, print }: Surroundings): Promise<void> {
  const gateway = new Gateway(new PageEvents())
  process.env.KORVANE_AGENT_API_PORT = '0'
  startAgentApiServer(gateway)
  while (!getAgentApiInfo().running) await sleep(10)
  const { baseUrl, token } = getAgentApiInfo()
  const api = new OpenAI({ baseURL: `${baseUrl}/v1`, apiKey: token })
  const model = new OpenAI({ baseURL: `${url}/v1`, apiKey: 'key' })
  const [ours, inside, direct] = await measureFirstTexts([
    () => timeFirstText(api, 'auto'),
    () => timeInside(gateway),
    () => timeFirstText(model, 'bench'),
  ])
  print(
    `question → first text: ${ours} ms over HTTP, ${inside} ms inside the host, ${direct} ms from the model service`,
  )
  const { seconds, wrong } = await askAtOnce(api)
  // Takes an agent to answer its callers one after another: 50 callers on 10 agents make 5 answers
  // of 50 ms each, so 0.25 s at least. A run of 0.5 s prints × 2.0.
  const least = ((CALLERS / AGENTS) * ANSWER_TIME_MS) / 1000
  print(
    `${CALLERS} callers on ${AGENTS} agents: ${seconds.toFixed(2)} s, × ${(seconds / least).toFixed(1)} of the model's own time, ${wrong} wrong answers`,
  )
  stopAgentApiServer()
  await gateway.destroyAsync()
}

/** In turn, so that whatever else the machine does meets all alike. Answers the medians. */
async function measureFirstTexts(ways: (() => Promise<number>)[]): Promise<string[]> {
  const times = ways.map((): number[] => [])
  // With the first question, the agent is built.
  await ways[0]?.()
  for (let round = 0; round < ROUNDS; round++) {
    for (const [index, ask] of ways.entries()) times[index]?.push(await ask())
  }
  // Index 15 of 30 sorted times. ROUNDS must stay even, as half of an odd number is no index.
  return times.map((all) => all.sort((one, other) => one - other)[ROUNDS / 2]!.toFixed(1))
}

async function timeFirstText(client: OpenAI, model: string): Promise<number> {
  const start = performance.now()
  const messages = [{ role: 'user' as const, content: 'question 1' }]
  const stream = await client.chat.completions.create({ model, messages, stream: true })
  let time = 0
  // Only the first text sets the time, but the stream is read to its end, so that no answer runs
  // on into the next measurement.
  for await (const { choices } of stream) if (choices[0]?.delta.content) time ||= performance.now() - start
  return time
}

async function timeInside(gateway: Gateway): Promise<number> {
  const start = performance.now()
  let time = 0
  const listen = ({ role, content }: StreamEvent) => {
    if (!role && content) time ||= performance.now() - start
  }
  // Listens before the question is sent, or the first text could be missed.
  gateway.on('message_stream', listen)
  await gateway.handleSendMessage('question 1', 'default', { displayContent: 'question 1' })
  gateway.off('message_stream', listen)
  return time
}

async function askAtOnce(api: OpenAI): Promise<{ seconds: number; wrong: number }> {
  const ask = async (caller: number) => {
    const completion = await api.chat.completions.create({
      model: 'auto',
      messages: [{ role: 'user', content: `question ${caller}` }],
      ...{ korvane: { agentName: `Agent ${caller % AGENTS}` } },
    })
    return completion.choices[0]?.message.content === `question ${caller}.`
  }
  // Callers 0 to 9 reach each agent once, so that building the agents isn't part of the time
  // below.
  await Promise.all(Array.from({ length: AGENTS }, (_, agent) => ask(agent)))
  const start = performance.now()
  const answers = await Promise.all(Array.from({ length: CALLERS }, (_, caller) => ask(caller)))
  return {
    seconds: (performance.now() - start) / 1000,
    wrong: answers.filter((isRight) => !isRight).length,
  }
}
