import type { IncomingHttpHeaders } from 'node:http'
import type { ModelApiType } from '#types/config.ts'
import type { TokenUsage } from '../model-server-script.ts'

export interface ModelRequest {
  api: ModelApiType
  model: string
  streamed: boolean
  path: string
  headers: IncomingHttpHeaders
  /** What the request proves itself with. */
  key: string | undefined
  body: Record<string, unknown>
  /** Why the service refused it before the script was asked. */
  refusal?: string
  /** The client went away before the answer was complete. */
  cancelled: boolean
}

/** How one kind of model service judges requests and answers them. */
export interface ModelService {
  /** What the service refuses about a request, in the order in which it would say so. */
  findFaults(request: ModelRequest): Iterable<Fault>
  /** The body of a refusal. */
  describeError(error: ServiceError): object
  /** The event that ends an answer which has begun. */
  describeStreamError(error: ServiceError, eventCount: number): object
  /** The events of a streamed answer, in order. */
  stream(head: AnswerHead, parts: AsyncIterable<AnswerPart>, outcome: AnswerOutcome): AsyncIterable<object>
  /** The same answer in one piece. `parts` holds no two texts in a row. */
  whole(head: AnswerHead, parts: AnswerPart[], outcome: AnswerOutcome): object
}

export interface ServiceError {
  status: number
  message: string
  /** The place in the request. */
  param?: string
  code?: string
}

export type Fault = Partial<ServiceError> & { message: string }

export interface AnswerHead {
  request: ModelRequest
  /** Tells this answer's ids from those of all others. */
  number: number
}

export type AnswerPart =
  | { type: 'text'; text: string }
  | { type: 'thinking'; text: string }
  | { type: 'toolCall'; id: string; name: string; arguments: Record<string, unknown> }

export interface AnswerOutcome {
  usage: TokenUsage
  stopReason: 'stop' | 'length' | 'toolCalls'
}

/** The JSON of a call's arguments, as models write it: bit by bit. */
export function splitArguments(args: Record<string, unknown>): string[] {
  const json = JSON.stringify(args)
  const middle = Math.ceil(json.length / 2)
  return [json.slice(0, middle), json.slice(middle)]
}
