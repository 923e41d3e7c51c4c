// How the page feels: the longest stretch for which it is busy, so that nothing else happens, while long conversations
// are opened and an answer streams in; how soon a text is on the screen; what long conversations leave in memory; what a
// key costs in a long draft. Aims: 50 ms, two frames, no more memory after many conversations than after a few, 16 ms.
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { SessionStore } from '#main/session/session-store.ts'
import { formatToolMarker } from '#shared/file-change-marker.ts'
import { setup, teardown } from '#test/support/display.ts'
import { openKorvaneHome } from '#test/support/korvane.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { KorvaneBridge } from '#types/bridge.ts'
import type { ExecutionStep } from '#types/execution-step.ts'

declare const korvane: KorvaneBridge

const LONG_TABS = 6
const ROUNDS = 100
const STEPS = 60
const AGENTS = 300
const CHUNKS = 4000
const CHUNKS_PER_SECOND = 200
const LONG_DRAFT = 'A line of a long text that somebody has pasted, as people do.\n'.repeat(1650)
const TYPED = 'What I type meanwhile appears at once. '

const CODE = '```ts\nexport function add(a: number, b: number): number {\n  return a + b\n}\n```'
const TABLE = `| name | value | note |\n|---|---|---|\n${'| a `name` | 12 | some **words** |\n'.repeat(8)}`

function createRound(roundN: number) {
  const timestamp = Date.now() - (ROUNDS - roundN) * 60_000
  const executionSteps = Array.from({ length: STEPS }, (_, index): ExecutionStep => {
    const result = `${index} The result of a tool, as text.\n`.repeat(30)
    return {
      id: `call-${roundN}-${index}`,
      toolName: 'read',
      params: { path: `src/file-${index}.ts` },
      status: 'success',
      timestamp,
      duration: 12,
      result,
    }
  })
  const work = executionSteps.map(({ id }) => `I look into it.\n\n${formatToolMarker(id)}\n\n`).join('')
  const content = `${work}## Done\n\nThis is **what** I found:\n\n${CODE}\n\n${TABLE}\n\nAnd a [link](https://example.org/).`
  return [
    { id: `question-${roundN}`, role: 'user', content: `Question ${roundN}`, timestamp, roundN },
    { id: `answer-${roundN}`, role: 'assistant', content, timestamp, roundN, executionSteps },
  ] as const
}

/** What the page does meanwhile, without the time in which the machine did other things. */
async function trace(page: Page, category: string, action: () => Promise<unknown>): Promise<TraceEvent[]> {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: [category, '__metadata'] })
  await action()
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: TraceEvent[]
  }
  const mainThreads = new Set(
    traceEvents.filter(({ args }) => args?.name === 'CrRendererMain').map(({ pid, tid }) => `${pid} ${tid}`),
  )
  return traceEvents.filter(({ pid, tid }) => mainThreads.has(`${pid} ${tid}`))
}

/** In milliseconds. */
async function findLongestTask(page: Page, action: () => Promise<unknown>): Promise<number> {
  const events = await trace(page, 'toplevel', action)
  const tasks = events.filter(({ name }) => name.endsWith('RunTask'))
  return Math.max(0, ...tasks.map(({ tdur = 0 }) => tdur / 1000))
}

/** Milliseconds that each key takes until its letter stands in the text. */
async function measureKey(page: Page, keys: string): Promise<number> {
  const events = await trace(page, 'devtools.timeline', () => page.keyboard.type(keys, { delay: 50 }))
  const steps = events.filter(({ args }) => /^key/.test(args?.data?.type ?? ''))
  return steps.reduce((total, { tdur = 0 }) => total + tdur / 1000, 0) / keys.length
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Of the thread's own time, in microseconds. */
  tdur?: number
  args?: { name?: string; data?: { type?: string } }
}

async function readHeapMegabytes(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  return usedSize / 1024 / 1024
}

/** A long answer that mixes all that is drawn, and a short one whose text is known. */
const FIRST_TEXT = 'The very first text.'
const pieces =
  `${'A sentence of the answer, with `code` in it. '.repeat(6)}\n\n${CODE}\n\n${TABLE}\n\n`.match(
    /.{1,12}/gs,
  )!
const longAnswer = Array.from({ length: CHUNKS }, (_, index) => [
  pieces[index % pieces.length]!,
  { wait: 1000 / CHUNKS_PER_SECOND },
]).flat()

async function createTabs(page: Page): Promise<string[]> {
  const ids: string[] = []
  for (let tab = 0; tab < LONG_TABS; tab++) {
    ids.push(
      await page.evaluate(async (title) => {
        const answer = await korvane.createTab(title)
        if (!answer.success) throw new Error(answer.error)
        return answer.tab.id
      }, `Long ${tab}`),
    )
  }
  return ids
}

// Elements are named by their markup here: a search by roles or texts would keep a large page busy itself.

async function open(page: Page, title: string): Promise<void> {
  await page.locator('nav').getByText(title, { exact: true }).click()
  await page.locator(`[data-conversation-message-id="question-${ROUNDS}"]`).waitFor()
  await sleep(500)
}

/** Frames from the event that ends the answer, before which its text may wait, to the one that shows it. */
function countFrames(page: Page): Promise<number> {
  return page.evaluate(`new Promise((resolve) => {
    const unsubscribe = korvane.onMessageStream(({ done, role }) => {
      if (!done || role) return
      unsubscribe()
      const look = (frame) => {
        if (document.body.textContent.includes('${FIRST_TEXT}')) resolve(frame)
        else requestAnimationFrame(() => look(frame + 1))
      }
      look(0)
    })
  })`)
}

function report(name: string, value: string): void {
  console.log(`  ${value.padStart(9)}  ${name}`)
}

await setup()
const home = openKorvaneHome()
const server = await startModelServer(({ body }) =>
  JSON.stringify(body).includes('助手回答：')
    ? ['Title']
    : JSON.stringify(body).includes('Be brief')
      ? [FIRST_TEXT]
      : longAnswer,
)
try {
  const environment = { AI_API_KEY: 'sk-test', AI_BASE_URL: `${server.url}/v1`, AI_MODEL_ID: 'gpt-4o' }
  const first = await home.start(environment)
  const tabIds = await createTabs(await first.page())
  await first.end('SIGTERM')
  const store = new SessionStore(`${home.folder}/.korvane/sessions`)
  const rounds = Array.from({ length: ROUNDS }, (_, index) => createRound(index + 1)).flat()
  for (const tabId of tabIds) await store.appendMessages(tabId, rounds)

  const second = await home.start(environment)
  const page = await second.page()
  page.setDefaultTimeout(60_000)
  await page.locator('nav').getByText('Long 0').waitFor()
  const heaps: number[] = []
  /** Of several runs, the one that other programs have slowed down least. */
  const measure = async (name: string, ...runs: (() => Promise<unknown>)[]) => {
    const times: number[] = []
    for (const run of runs) {
      times.push(await findLongestTask(page, run))
      heaps.push(await readHeapMegabytes(page))
    }
    report(name, `${Math.min(...times).toFixed(0)} ms`)
  }

  const frames = countFrames(page)
  await page.locator('textarea').fill('Be brief')
  await page.keyboard.press('Enter')
  report('until a text is on the screen', `${await frames} frames`)

  const titles = tabIds.map((_, tab) => `Long ${tab}`)
  await measure('opening a long conversation', ...titles.map((title) => () => open(page, title)))
  const lastTwo = [...titles.slice(-2), ...titles.slice(-2), ...titles.slice(-2)]
  await measure('switching back to it', ...lastTwo.map((title) => () => open(page, title)))
  const type = async () => {
    await page.locator('textarea').fill('Tell me all')
    await page.keyboard.press('Enter')
    await page.keyboard.type(TYPED, { delay: 80 })
    await page.locator('textarea').fill('')
    await page.locator('.composer [aria-label=停止生成]').click()
    await sleep(1000)
  }
  await measure('typing while an answer streams into it', type, type, type)
  const [few = 0, many = 0] = [heaps[2], heaps.at(-1)]
  report(
    `of memory at the end, beside ${few.toFixed(0)} MB after three conversations`,
    `${many.toFixed(0)} MB`,
  )

  await page.evaluate(async (count) => {
    for (let agent = 0; agent < count; agent++) await korvane.createTab(`Agent ${agent}`)
  }, AGENTS)
  await page.locator('nav').getByText('Agent 0', { exact: true }).click()
  await page.locator('textarea').fill('Tell me all')
  await page.keyboard.press('Enter')
  await page.evaluate(`{
    const { set } = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')
    const field = document.querySelector('textarea')
    set.call(field, ${JSON.stringify(LONG_DRAFT)})
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }`)
  report(
    `a key in a text of 100,000 characters, among ${AGENTS} agents, while an answer streams`,
    `${(await measureKey(page, TYPED)).toFixed(0)} ms`,
  )
} finally {
  await server.close()
  await home[Symbol.asyncDispose]()
  teardown()
}
