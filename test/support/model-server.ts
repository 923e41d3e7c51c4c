import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import type { ModelApiType } from '#types/config.ts'
import { anthropicMessagesFormat } from './model-server-anthropic-messages.ts'
import { googleGenerativeAIFormat } from './model-server-google-generative-ai.ts'
import { openAICompletionsFormat } from './model-server-openai-completions.ts'
import { openAIResponsesFormat } from './model-server-openai-responses.ts'
import type {
  AnswerFormat,
  AnswerOutcome,
  AnswerPart,
  AnswerStep,
  ScriptedAnswer,
} from './model-server-script.ts'

export interface ModelRequest {
  api: ModelApiType
  model: string
  streamed: boolean
  path: string
  headers: IncomingHttpHeaders
  body: Record<string, unknown>
  /** The client went away before the answer was complete. */
  cancelled: boolean
}

export interface ModelServer extends AsyncDisposable {
  /** The base address for models of every wire format; a path may follow it. */
  url: string
  /** All requests so far, the oldest first. */
  requests: ModelRequest[]
  close(): Promise<void>
}

const formats: Record<ModelApiType, { path: RegExp; format: AnswerFormat }> = {
  'openai-completions': { path: /\/chat\/completions$/, format: openAICompletionsFormat },
  'openai-responses': { path: /\/responses$/, format: openAIResponsesFormat },
  'anthropic-messages': { path: /\/v1\/messages$/, format: anthropicMessagesFormat },
  'google-generative-ai': {
    path: /\/models\/([^/]+):(streamG|g)enerateContent$/,
    format: googleGenerativeAIFormat,
  },
}

/**
 * Starts a stand-in for the model services on the loopback address. The script lists the answers in order, and may
 * grow while the server runs; or it is a function that finds the answer to a request.
 */
export async function startModelServer(
  script: ScriptedAnswer[] | ((request: ModelRequest) => ScriptedAnswer | Promise<ScriptedAnswer>),
): Promise<ModelServer> {
  const requests: ModelRequest[] = []
  const noAnswer = {
    status: 400,
    body: { error: { message: 'The script holds no answer to this request.' } },
  }

  const server = createServer(async (incoming, response) => {
    const request = await readRequest(incoming)
    if (!request) {
      response.writeHead(404).end()
      return
    }
    const number = requests.push(request)
    response.once('close', () => {
      request.cancelled = !response.writableFinished
    })
    const answer = typeof script === 'function' ? await script(request) : (script[number - 1] ?? noAnswer)
    await sendAnswer(request, number, response, answer)
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')

  const close = async () => {
    server.close()
    server.closeAllConnections()
    await once(server, 'close')
  }
  const { port } = server.address() as AddressInfo
  return { url: `http://127.0.0.1:${port}`, requests, close, [Symbol.asyncDispose]: close }
}

async function readRequest(incoming: IncomingMessage): Promise<ModelRequest | undefined> {
  const path = new URL(incoming.url ?? '/', 'http://localhost').pathname
  for (const api of Object.keys(formats) as ModelApiType[]) {
    const match = formats[api].path.exec(path)
    if (!match || incoming.method !== 'POST') continue
    const body = (await json(incoming)) as Record<string, unknown>
    return {
      api,
      model: match[1] ?? String(body.model),
      streamed: body.stream === true || match[2] === 'streamG',
      path,
      headers: incoming.headers,
      body,
      cancelled: false,
    }
  }
  return undefined
}

async function sendAnswer(
  request: ModelRequest,
  number: number,
  response: ServerResponse,
  answer: ScriptedAnswer,
) {
  if (!Array.isArray(answer)) {
    response.writeHead(answer.status, { 'content-type': 'application/json', ...answer.headers })
    response.end(JSON.stringify(answer.body ?? {}))
    return
  }

  const { format } = formats[request.api]
  const outcome = outcomeOf(answer)
  const parts = playSteps(answer, number, response)
  if (!request.streamed) {
    const whole = format.whole(request.model, await joinChunks(parts), outcome)
    response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(whole))
    return
  }

  response.writeHead(200, { 'content-type': 'text/event-stream' })
  for await (const event of format.stream(request.model, parts, outcome)) {
    if ('type' in event) response.write(`event: ${event.type}\n`)
    response.write(`data: ${JSON.stringify(event)}\n\n`)
  }
  if (request.api === 'openai-completions') response.write('data: [DONE]\n\n')
  response.end()
}

async function* playSteps(
  steps: AnswerStep[],
  requestNumber: number,
  response: ServerResponse,
): AsyncGenerator<AnswerPart> {
  const closed = new Promise((resolve) => response.once('close', resolve))
  for (const [index, step] of steps.entries()) {
    if (typeof step === 'string') yield { type: 'text', text: step }
    else if ('thinking' in step) yield { type: 'thinking', text: step.thinking }
    else if ('toolCall' in step) {
      const { toolCall: name, id = `call_${requestNumber}_${index}`, arguments: args = {} } = step
      yield { type: 'toolCall', id, name, arguments: args }
    } else if ('wait' in step) {
      const wait = typeof step.wait === 'number' ? sleep(step.wait, undefined, { ref: false }) : step.wait
      await Promise.race([wait, closed])
    } else if ('cut' in step) {
      // What was written before leaves the process only in the next turn of the event loop.
      await nextTurn()
      response.socket?.destroySoon()
      await closed
    }
    if (response.destroyed) return
  }
}

function outcomeOf(steps: AnswerStep[]): AnswerOutcome {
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

async function joinChunks(parts: AsyncIterable<AnswerPart>): Promise<AnswerPart[]> {
  const joined: AnswerPart[] = []
  for await (const part of parts) {
    const last = joined.at(-1)
    if (part.type !== 'toolCall' && last?.type === part.type) last.text += part.text
    else joined.push({ ...part })
  }
  return joined
}
