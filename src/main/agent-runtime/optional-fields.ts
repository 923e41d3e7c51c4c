import type { RuntimeModel } from '#main/agent-loop/contract.ts'

/** What not every service with chat completions knows, and no answer depends on. */
const OPTIONAL_FIELDS = [
  'cache_control',
  'store',
  'stream_options',
  'reasoning_effort',
  'max_completion_tokens',
  'prompt_cache_key',
]

const refusedFields = new WeakMap<RuntimeModel, Set<string>>()

/** A `fetch` that repeats a request without the field that the service refuses, and leaves it out from then on. */
export function omitRefusedFields(model: RuntimeModel, send: typeof fetch): typeof fetch {
  if (model.api !== 'openai-completions') return send
  const refused = refusedFields.get(model) ?? new Set()
  refusedFields.set(model, refused)
  return async (input, init) => {
    for (;;) {
      const response = await send(input, { ...init, body: withoutFields(init?.body, refused) })
      if (response.status !== 400 && response.status !== 422) return response
      const reason = await response.clone().text()
      const field = OPTIONAL_FIELDS.find((name) => !refused.has(name) && RegExp(`\\b${name}\\b`).test(reason))
      if (!field) return response
      refused.add(field)
    }
  }
}

function withoutFields(body: RequestInit['body'], names: ReadonlySet<string>): RequestInit['body'] {
  if (typeof body !== 'string' || names.size === 0) return body
  const request: Record<string, unknown> = JSON.parse(body)
  for (const name of names) delete request[name]
  // This one stands at parts of the messages.
  const isRefused = (name: string) => name === 'cache_control' && names.has(name)
  return JSON.stringify(request, (name, value) => (isRefused(name) ? undefined : value))
}
