// How long a user message takes on its way to the model service, and the first text on its way back, beside a plain
// `fetch` of the same request. The agent has 15 long rounds behind it. Aim: less than 10 ms of our own.
import { once } from 'node:events'
import { tmpdir } from 'node:os'
import { setTimeout as sleep } from 'node:timers/promises'
import { parentPort, type Worker } from 'node:worker_threads'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import type { ModelRequest } from '#test/support/model-server/model-service.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import { provideSessionManager } from '#test/support/session-manager.ts'
import { measureBesideModelService, now, type Surroundings } from './support/beside-model-service.ts'

const WARM_UP_MESSAGES = 10
const MEASURED_MESSAGES = 30
const PACING_MS = 50
const TEXT = '你好'

/** What the model service has seen of one request. */
interface Visit {
  path: string
  body: object
  arrivedAt: number
  answeredAt: number
}

interface Timing {
  /** From the start to the arrival of the request at the service. */
  request: number
  /** From the service's first text to the reader. */
  firstText: number
}

await measureBesideModelService(answer, measure)

function answer({ path, body }: ModelRequest): ScriptedAnswer {
  const arrivedAt = now()
  const thinking = sleep(2 * PACING_MS).then(() => {
    const visit: Visit = { path, body, arrivedAt, answeredAt: now() }
    parentPort?.postMessage(visit)
  })
  return [{ wait: thinking }, TEXT]
}

async function measure({ home, url, service, print }: Surroundings): Promise<void> {
  const runtime = await createRuntime(home)
  const ours: Timing[] = []
  const plain: Timing[] = []
  for (let message = 0; message < WARM_UP_MESSAGES + MEASURED_MESSAGES; message++) {
    const [timing, visit] = await time(service, () => sendMessage(runtime))
    const [plainTiming] = await time(service, () => fetchText(url + visit.path, visit.body))
    if (message < WARM_UP_MESSAGES) continue
    ours.push(timing)
    plain.push(plainTiming)
  }
  print(compare('sendMessage → request at the model service', 'request', ours, plain))
  print(compare(`first text → first chunk, beyond the ${PACING_MS} ms pacing`, 'firstText', ours, plain))
  await runtime.destroy()
}

async function createRuntime(home: string): Promise<AgentRuntime> {
  const tools = Array.from({ length: 40 }, createTool)
  ToolLoader.prototype.loadAllTools = async () => tools

  const history = Array.from({ length: 15 }, createRound).flat()
  await provideSessionManager(home).appendMessages('bench', history)
  return new AgentRuntime(tmpdir(), 'bench')
}

function createTool(_: unknown, number: number): AgentTool {
  const name = `tool_${number}`
  const description = 'What it is for, when to use it and when not. '.repeat(5)
  const properties = Object.fromEntries(
    ['path', 'pattern', 'content', 'limit'].map((field) => [field, { type: 'string', description }]),
  )
  const parameters = { type: 'object', properties }
  return { name, label: name, description, parameters, execute: async () => ({ content: [] }) }
}

/** A question, five tool calls that wrote a file each, and a long answer. */
function createRound(_: unknown, round: number): SessionMessage[] {
  const executionSteps = Array.from({ length: 5 }, (_step, number) => ({
    id: `call_${round}_${number}`,
    toolName: 'tool_1',
    params: { path: 'src/file.ts', content: 'const value = compute(1, 2, 3)\n'.repeat(60) },
    status: 'success' as const,
    timestamp: 0,
  }))
  const markers = executionSteps.map(({ id }) => `⟦korvane-tool:${id}⟧`).join('写好了一个文件。')
  const answer = `${markers}${'模块已经完成，测试全部通过。'.repeat(200)}`
  return [
    { role: 'user', content: '请继续完成下一个模块。'.repeat(20), timestamp: 0 },
    { role: 'assistant', content: answer, timestamp: 0, executionSteps },
  ]
}

/** `send` answers when it had the first text. */
async function time(service: Worker, send: () => Promise<number>): Promise<[Timing, Visit]> {
  const visited = once(service, 'message') as Promise<[Visit]>
  const start = now()
  const textAt = await send()
  const [visit] = await visited
  return [{ request: visit.arrivedAt - start, firstText: textAt - visit.answeredAt }, visit]
}

async function sendMessage(runtime: AgentRuntime): Promise<number> {
  const start = now()
  const { setTimeout } = globalThis
  // The runtime looks for text every so often. While the request leaves, it must not look more often than usual.
  const withoutPacing = (callback: () => void, delay?: number) =>
    setTimeout(callback, delay === PACING_MS && now() - start > PACING_MS ? 0 : delay)
  globalThis.setTimeout = withoutPacing as typeof setTimeout
  let textAt = Number.NaN
  for await (const chunk of runtime.sendMessage('继续')) if (chunk.includes(TEXT)) textAt = now()
  globalThis.setTimeout = setTimeout
  return textAt
}

async function fetchText(url: string, body: object): Promise<number> {
  const headers = { 'content-type': 'application/json', authorization: 'Bearer key' }
  const response = await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) })
  let text = ''
  let textAt = Number.NaN
  for await (const chunk of response.body!.pipeThrough(new TextDecoderStream())) {
    text += chunk
    if (Number.isNaN(textAt) && text.includes(TEXT)) textAt = now()
  }
  return textAt
}

function compare(label: string, name: keyof Timing, ours: Timing[], plain: Timing[]): string {
  const median = (timings: Timing[]) =>
    timings.map((timing) => timing[name]).sort((a, b) => a - b)[Math.floor(timings.length / 2)]!
  const [own, fetched] = [median(ours), median(plain)]
  const ratio = (own / fetched).toFixed(1)
  const difference = (own - fetched).toFixed(1)
  return `${label}: ${own.toFixed(1)} ms, plain fetch ${fetched.toFixed(1)} ms (× ${ratio}, ${difference} ms of our own)`
}
