/** The stand-in's answer to one request: its parts in order, or a refusal. */
export type ScriptedAnswer = AnswerStep[] | Refusal

export type AnswerStep =
  /** One chunk of text. */
  | string
  | { thinking: string }
  | { toolCall: string; arguments?: Record<string, unknown>; id?: string }
  /** Holds the rest of the answer back for some milliseconds, or until the promise has settled. */
  | { wait: number | Promise<unknown> }
  /** Breaks the connection off. */
  | { cut: true }
  /** Ends the answer with an error of the service. */
  | { fail: string }
  /** Leaves the connection open behind the complete answer, wherever this step stands. */
  | { stayOpen: true }
  /** What the answer reports when it is complete, wherever this step stands. */
  | { usage?: Partial<TokenUsage>; stopReason?: 'length' }

/** Model clients repeat a request after a status of 408, 409, 429 or 5xx, unless `x-should-retry` is `false`. */
export interface Refusal {
  status: number
  body?: unknown
  headers?: Record<string, string>
}

/** The four counts don't overlap. */
export interface TokenUsage {
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
}
