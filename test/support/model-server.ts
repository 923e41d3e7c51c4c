/*
 * Runs an HTTP server that speaks the wire formats of the model services and plays scripted
 * answers. A request is read, checked by its service for faults, and then refused or answered:
 * playSteps turns the steps into parts one at a time, and the service shapes them into stream
 * events or one whole body. The request records are shared with the caller through `requests`, and
 * their `refusal` and `cancelled` are updated after they have been added.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse, STATUS_CODES } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text as readText } from 'node:stream/consumers'
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import type { ModelApiType } from '#types/config.ts'
import { anthropicMessages } from './model-server/anthropic-messages.ts'
import { googleGenerativeAI } from './model-server/google-generative-ai.ts'
import type {
  AnswerHead,
  AnswerOutcome,
  AnswerPart,
  ModelRequest,
  ModelService,
  ServiceError,
} from './model-server/model-service.ts'
import { openAICompletions } from './model-server/openai-completions.ts'
import { openAIResponses } from './model-server/openai-responses.ts'
import type { AnswerStep, Refusal, ScriptedAnswer } from './model-server-script.ts'

export interface ModelServer extends AsyncDisposable {
  /** The base address for models of every wire format; a path may follow it. */
  url: string
  /** All requests so far, the oldest first. */
  requests: ModelRequest[]
  close(): Promise<void>
}

/**
 * The patterns are tied to the end of the path alone, so a base address may carry a prefix. The
 * Google one captures the model and the verb: `/v1beta/models/m:streamGenerateContent` gives `m`
 * and `streamG`.
 */
const services: Record<ModelApiType, { path: RegExp; service: ModelService }> = {
  'openai-completions': { path: /\/chat\/completions$/, service: openAICompletions },
  'openai-responses': { path: /\/responses$/, service: openAIResponses },
  'anthropic-messages': { path: /\/v1\/messages$/, service: anthropicMessages },
  'google-generative-ai': {
    path: /\/models\/([^/]+):(streamG|g)enerateContent$/,
    service: googleGenerativeAI,
  },
}

/**
 * Starts a stand-in for the model services on the loopback address. It refuses what they refuse, in their words. The
 * script lists the answers to all other requests in order, and may grow while the server runs; or it is a function
 * that finds the answer to a request.
 */
export async function startModelServer(
  script: ScriptedAnswer[] | ((request: ModelRequest) => ScriptedAnswer | Promise<ScriptedAnswer>),
): Promise<ModelServer> {
  const requests: ModelRequest[] = []
  let acceptedCount = 0

  const server = createServer(async (incoming, response) => {
    const request = await readRequest(incoming)
    if (!request) {
      response.writeHead(404).end()
      return
    }
    requests.push(request)
    // `writableFinished` is still false if the connection goes before the answer has been ended
    // and flushed. That holds for a client that leaves and also for a `cut` step.
    response.once('close', () => {
      request.cancelled = !response.writableFinished
    })
    const answer = findRefusal(request)
    if (answer) {
      sendRefusal(response, answer)
      return
    }
    // Counted after the check, so that refused requests use up no answer, and before the await, so
    // that parallel requests get different numbers.
    const number = ++acceptedCount
    const scripted = typeof script === 'function' ? await script(request) : script[number - 1]
    if (!scripted) sendRefusal(response, refuse(request, 'The script holds no answer to this request.'))
    else if (Array.isArray(scripted)) await sendAnswer({ request, number }, response, scripted)
    else sendRefusal(response, { ...refuse(request, STATUS_CODES[scripted.status]), ...scripted })
  })
  // Port 0 lets the system choose a free port, which is known once the server listens.
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')

  const close = async () => {
    server.close()
    // An answer that stays open would otherwise hold back the close event.
    server.closeAllConnections()
    await once(server, 'close')
  }
  const { port } = server.address() as AddressInfo
  return { url: `http://127.0.0.1:${port}`, requests, close, [Symbol.asyncDispose]: close }
}
async function readRequest(incoming: IncomingMessage): Promise<ModelRequest | undefined> {
  const { pathname, searchParams } = new URL(incoming.url ?? '/', 'http://localhost')
  for (const api of Object.keys(services) as ModelApiType[]) {
    const match = services[api].path.exec(pathname)
    if (!match || incoming.method !== 'POST') continue
    const { headers } = incoming
    const body = JSON.parse(await readText(incoming)) as Record<string, unknown>
    // `||` skips empty headers as well as missing ones, so an empty key ends as undefined.
    const key =
      headers.authorization?.replace(/^Bearer /, '') ||
      headers['x-api-key'] ||
      headers['x-goog-api-key'] ||
      searchParams.get('key')
    // The patterns without groups leave `match[1]` undefined, and the model then comes from the
    // body.
    return {
      api,
      model: match[1] ?? String(body.model),
      streamed: body.stream === true || match[2] === 'streamG',
      path: pathname,
      headers,
      key: key ? String(key) : undefined,
      body,
      cancelled: false,
    }
  }
  return undefined
}

function findRefusal(request: ModelRequest): Refusal | undefined {
  const [fault] = services[request.api].service.findFaults(request)
  // Half a character is written as an escape sequence.
  const isHalved = /(?<!\\)(?:\\\\)*\\ud[89a-f]/.test(JSON.stringify(request.body))
  request.refusal = isHalved
    ? 'The request body is not valid JSON: no low surrogate in string'
    : fault?.message
  return request.refusal === undefined ? undefined : refuse(request, request.refusal, fault)
}

function refuse(request: ModelRequest, message = '', error: Partial<ServiceError> = {}): Refusal {
  const status = error.status ?? 400
  return { status, body: services[request.api].service.describeError({ ...error, status, message }) }
}

function sendRefusal(response: ServerResponse, { status, body = {}, headers }: Refusal) {
  response.writeHead(status, { 'content-type': 'application/json', ...headers })
  response.end(JSON.stringify(body))
}

/** The service breaks down in the midst of its answer. */
class AnswerFailure extends Error {}

async function sendAnswer(head: AnswerHead, response: ServerResponse, steps: AnswerStep[]) {
  const { request } = head
  const { service } = services[request.api]
  const outcome = outcomeOf(steps)
  // Nothing is played yet: a generator runs as its parts are drawn, so the waits fall between the
  // events sent.
  const parts = playSteps(steps, head.number, response)
  let eventCount = 0
  const send = (event: object) => {
    eventCount++
    if ('type' in event) response.write(`event: ${event.type}\n`)
    response.write(`data: ${JSON.stringify(event)}\n\n`)
  }
  try {
    if (!request.streamed) {
      // The steps are played to the end before the head is written, so a `fail` can still become a
      // response with status 500.
      const whole = service.whole(head, await joinChunks(parts), outcome)
      response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(whole))
      return
    }
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    for await (const event of service.stream(head, parts, outcome)) send(event)
    if (request.api === 'openai-completions') response.write('data: [DONE]\n\n')
  } catch (error) {
    if (!(error instanceof AnswerFailure)) throw error
    if (!request.streamed) return sendRefusal(response, refuse(request, error.message, { status: 500 }))
    // The head with status 200 is already written, so the error goes into the stream as an event.
    send(service.describeStreamError({ status: 500, message: error.message }, eventCount))
  }
  if (!steps.some((step) => typeof step === 'object' && 'stayOpen' in step)) response.end()
}

async function* playSteps(
  steps: AnswerStep[],
  answerNumber: number,
  response: ServerResponse,
): AsyncGenerator<AnswerPart> {
  const closed = new Promise((resolve) => response.once('close', resolve))
  for (const [index, step] of steps.entries()) {
    if (typeof step === 'string') yield { type: 'text', text: step }
    else if ('thinking' in step) yield { type: 'thinking', text: step.thinking }
    else if ('toolCall' in step) {
      // In the first answer, a call at index 2 gets the id `call_1_2` unless the script names one,
      // so generated ids don't repeat on one server.
      const { toolCall: name, id = `call_${answerNumber}_${index}`, arguments: args = {} } = step
      yield { type: 'toolCall', id, name, arguments: args }
    } else if ('wait' in step) {
      const wait = typeof step.wait === 'number' ? sleep(step.wait, undefined, { ref: false }) : step.wait
      // A client that leaves ends the wait early, and the check below then drops the remaining
      // steps.
      await Promise.race([wait, closed])
    } else if ('cut' in step) {
      // What was written before leaves the process only in the next turn of the event loop.
      await nextTurn()
      // destroySoon() lets pending writes out before the socket goes. Waiting for the close makes
      // `destroyed` true for the check below.
      response.socket?.destroySoon()
      await closed
    } else if ('fail' in step) {
      throw new AnswerFailure(step.fail)
    }
    if (response.destroyed) return
  }
}

function outcomeOf(steps: AnswerStep[]): AnswerOutcome {
  // A step `{ usage: { input: 30 } }` changes one count and leaves 5, 0 and 0. A `stopReason` of
  // `length` wins over `toolCalls`, wherever it stands.
  const outcome: AnswerOutcome = {
    usage: { input: 10, output: 5, cacheRead: 0, cacheWrite: 0 },
    stopReason: steps.some((step) => typeof step === 'object' && 'toolCall' in step) ? 'toolCalls' : 'stop',
  }
  for (const step of steps) {
    if (typeof step === 'string') continue
    if ('usage' in step) Object.assign(outcome.usage, step.usage)
    if ('stopReason' in step && step.stopReason) outcome.stopReason = step.stopReason
  }
  return outcome
}

/**
 * Joins neighbours of one kind: 'Hel', 'lo', a call and 'x' become 'Hello', the call and 'x'.
 * Parts are copied when stored because later chunks are added to their text.
 */
async function joinChunks(parts: AsyncIterable<AnswerPart>): Promise<AnswerPart[]> {
  const joined: AnswerPart[] = []
  for await (const part of parts) {
    const last = joined.at(-1)
    if (part.type !== 'toolCall' && last?.type === part.type) last.text += part.text
    else joined.push({ ...part })
  }
  return joined
}
