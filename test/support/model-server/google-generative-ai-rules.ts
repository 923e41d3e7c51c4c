/*
 * Checks a Gemini-style request and yields a fault for each rule it finds broken: first the key,
 * then unknown top-level fields and declared function names, then each turn together with its
 * neighbours. Last comes a check across turns, which depends on the model and looks for thought
 * signatures on recent function calls. The generators share no state and run lazily, so the order
 * of the yields decides which fault a caller sees first. The missing key is the one fault with its
 * own status.
 */
import type { Fault, ModelRequest } from './model-service.ts'

interface GoogleBody {
  contents?: { role?: string; parts?: ContentPart[] }[]
  tools?: { functionDeclarations?: { name: string }[] }[]
}

interface ContentPart {
  text?: string
  thoughtSignature?: string
  functionCall?: { name: string }
  functionResponse?: { name: string }
}

const PARAMETERS = new Set([
  'contents',
  'systemInstruction',
  'generationConfig',
  'tools',
  'toolConfig',
  'safetySettings',
  // The hosted gateway's own.
  'provider',
])

/**
 * One leading letter or underscore plus up to 63 further characters makes the maximum of 64.
 */
const NAME = /^[a-zA-Z_][\w.:-]{0,63}$/

export function* findGoogleFaults({ key, model, body }: ModelRequest): Generator<Fault> {
  const { contents = [], tools = [] } = body as GoogleBody
  if (!key) {
    const message =
      "Method doesn't allow unregistered callers (callers without established identity). Please use API Key or other form of API consumer identity to call this API."
    yield { status: 403, message }
  }
  for (const name of Object.keys(body)) {
    if (PARAMETERS.has(name)) continue
    const message = `Invalid JSON payload received. Unknown name "${name}": Cannot find field.`
    yield { message }
  }
  for (const [index, { functionDeclarations = [] }] of tools.entries()) {
    for (const [position, { name }] of functionDeclarations.entries()) {
      yield* findNameFaults(name, `tools[${index}].function_declarations[${position}].name`)
    }
  }

  if (contents.length === 0) {
    yield { message: '* GenerateContentRequest.contents: contents is not specified' }
  }
  for (const [index, { parts = [] }] of contents.entries()) {
    if (parts.length === 0) {
      const place = `GenerateContentRequest.contents[${index}].parts`
      yield { message: `* ${place}: contents.parts must not be empty.` }
    }
    for (const [position, { functionCall }] of parts.entries()) {
      if (!functionCall) continue
      yield* findNameFaults(functionCall.name, `contents[${index}].parts[${position}].function_call.name`)
    }
    // At either end of the conversation the neighbour is undefined, and the turn check handles
    // that as an absent turn.
    yield* findTurnFaults(parts, contents[index - 1], contents[index + 1]?.parts)
  }
  // Earlier turns may come from other models.
  const question = contents.findLastIndex(
    ({ role, parts }) => role === 'user' && parts?.some(({ text }) => text),
  )
  // With the question at index 2, turns from index 3 on are checked. Without any question the
  // index is -1, and the slice starts at 0 and covers everything. The pattern isn't anchored, so a
  // prefix before the model name does no harm.
  if (/gemini-[3-9]/.test(model)) yield* findUnsignedCalls(contents.slice(question + 1))
}

function* findUnsignedCalls(contents: { parts?: ContentPart[] }[]): Generator<Fault> {
  for (const { parts = [] } of contents) {
    // Just the first call of a turn needs a signature; parallel calls after it may go without.
    const call = parts.find(({ functionCall }) => functionCall)
    if (!call || call.thoughtSignature) continue
    const message = `Function call is missing a thought_signature in functionCall parts. This is required for tools to work correctly, and missing thought_signature may lead to degraded model performance.`
    yield { message }
  }
}

function* findNameFaults(name: string, place: string): Generator<Fault> {
  if (NAME.test(name)) return
  const message = `* GenerateContentRequest.${place}: Invalid function name. Must start with a letter or an underscore. Must be alphanumeric (a-z, A-Z, 0-9), underscores (_), dots (.), colons (:), or dashes (-), with a maximum length of 64.`
  yield { message }
}

function* findTurnFaults(
  parts: ContentPart[],
  previous: { role?: string; parts?: ContentPart[] } | undefined,
  next: ContentPart[] = [],
): Generator<Fault> {
  const countCalls = (list: ContentPart[] = []) => list.filter(({ functionCall }) => functionCall).length
  const countResults = (list: ContentPart[]) => list.filter(({ functionResponse }) => functionResponse).length
  if (countCalls(parts) > 0) {
    // Compares the role alone, so a function response turn passes if its role is `user`. A call in
    // the very first turn has no predecessor and is refused.
    if (previous?.role !== 'user') {
      const message =
        'Please ensure that function call turn comes immediately after a user turn or after a function response turn.'
      yield { message }
    }
    // Numbers are compared, not names: two calls followed by one response fail as 2 against 1.
    // Calls in the last turn are measured against 0 and fail too.
    if (countCalls(parts) !== countResults(next)) {
      const message =
        'Please ensure that the number of function response parts is equal to the number of function call parts of the function call turn.'
      yield { message }
    }
  }
  // Asks merely whether the turn before had any call. A wrong number of responses is reported at
  // the call turn instead, so it doesn't produce a second fault here.
  if (countResults(parts) > 0 && countCalls(previous?.parts) === 0) {
    const message = 'Please ensure that function response turn comes immediately after a function call turn.'
    yield { message }
  }
}
