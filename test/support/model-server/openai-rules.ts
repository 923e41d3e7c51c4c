/*
 * Checks requests and words errors in the OpenAI manner. The checks are generators that yield one
 * fault for each breach and nothing for a sound value, so a caller can chain them with `yield*`;
 * they do no work until they are iterated.
 */
import type { Fault, ModelRequest, ServiceError } from './model-service.ts'

// What both formats of this maker have in common.

/** They choose their own temperature, and count their thinking among the output tokens. */
export const REASONING_MODEL = /^(?:gpt-[5-9]|o\d)/

/** They know no thinking, and refuse whatever belongs to it. */
export const PLAIN_MODEL = /^gpt-[34]/

export function* findKeyFaults({ key }: ModelRequest): Generator<Fault> {
  if (key) return
  const message =
    "You didn't provide an API key. You need to provide your API key in an Authorization header using Bearer auth (i.e. Authorization: Bearer YOUR_KEY)."
  yield { status: 401, message }
}

/**
 * Looks at top-level names only, and reports every unknown one in the order of the body's keys.
 */
export function* findUnknownParameters(
  body: Record<string, unknown>,
  known: ReadonlySet<string>,
): Generator<Fault> {
  for (const param of Object.keys(body)) {
    if (known.has(param)) continue
    yield { message: `Unknown parameter: '${param}'.`, param, code: 'unknown_parameter' }
  }
}

/**
 * A missing or empty name breaks the pattern rule. Length is checked only once the pattern fits,
 * so a name never yields both faults.
 */
export function* findNameFaults(name: string | undefined, param: string): Generator<Fault> {
  if (name && /^[a-zA-Z0-9_-]+$/.test(name)) {
    yield* findLengthFaults(name, 64, param)
    return
  }
  const pattern = '^[a-zA-Z0-9_-]+$'
  const message = `Invalid '${param}': string does not match pattern. Expected a string that matches the pattern '${pattern}'.`
  yield { message, param, code: 'invalid_value' }
}

export function* findLengthFaults(text: string, limit: number, param: string): Generator<Fault> {
  // The limit itself is allowed: with 64, a name of 64 characters passes and one of 65 is a fault.
  if (text.length <= limit) return
  const message = `Invalid '${param}': string too long. Expected a string with maximum length ${limit}, but got a string with length ${text.length} instead.`
  yield { message, param, code: 'string_above_max_length' }
}

export function describeOpenAIError({ status, message, param = '', code = '' }: ServiceError): object {
  // Status 500 and above blames the server; anything lower, such as 401 for a missing key, blames
  // the request.
  const type = status >= 500 ? 'server_error' : 'invalid_request_error'
  return { error: { message, type, param: param || null, code: code || null } }
}
