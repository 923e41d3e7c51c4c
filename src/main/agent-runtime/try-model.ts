/*
 * Sends one short prompt to a configured model and reports the first obstacle, or `undefined` if
 * the model begins to answer. A malformed address or key is told before any request. After that
 * the wrapped `fetch`, the timer and the event stream can each find a problem; all of them report
 * through `giveUp`, which also ends the request.
 */
import { normalizeContext, streamModel } from '#main/agent-loop/model-stream.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { maskSecret } from '#shared/utils/redact-secrets.ts'
import type { ModelConfig } from '#types/config.ts'
import type { ModelProblem } from '#types/operations/model-config.ts'
import { AgentInitializer } from './initializer.ts'
import { updateRuntimeModelConfig } from './model.ts'
import { formatErrorForUser } from './model-errors.ts'
import { omitRefusedFields } from './optional-fields.ts'

const PATIENCE = 30_000

/** Asks the model for a word, as an agent would. Answers what keeps it from speaking, if anything does. */
export async function tryModel(
  modelConfig: ModelConfig,
  patience = PATIENCE,
): Promise<ModelProblem | undefined> {
  const { modelId, providerId, baseUrl, apiKey, apiType } = modelConfig
  if (!URL.canParse(baseUrl)) return { kind: 'address', detail: '' }
  // No request can carry it. Curly quotes come along when a key is copied out of a text.
  if (/[^\x20-\x7E]/.test(apiKey)) return { kind: 'key', detail: '' }
  const config = { modelId, modelName: modelId, providerName: providerId, baseUrl, apiKey, apiType }
  const runtimeModel = updateRuntimeModelConfig({ config, modelConfigOverride: modelConfig })
  const initializer = new AgentInitializer({ ...runtimeModel, sessionId: 'default', workspaceDir: '' })

  const end = new AbortController()
  let problem: ModelProblem | undefined
  const giveUp = (kind: ModelProblem['kind'], detail = '') => {
    // The first cause wins. The abort that follows makes other parts fail too, and their errors
    // must not replace it.
    problem ??= { kind, detail: formatErrorForUser(maskSecret(detail, apiKey)) }
    end.abort()
  }
  const send = omitRefusedFields(runtimeModel.model, fetch)
  // The client would go on trying for minutes.
  const request: typeof fetch = async (input, init) => {
    try {
      const response = await send(input, init)
      // A body can be read only once, and the client still needs the original.
      if (!response.ok) giveUp(...explainRefusal(response.status, await response.clone().text()))
      // The address of a website, not of its service.
      else if (response.headers.get('content-type')?.startsWith('text/html')) giveUp('model')
      return response
    } catch (error) {
      giveUp('address', getErrorMessage(error))
      throw error
    }
  }

  const timer = setTimeout(() => giveUp('time'), patience)
  try {
    const events = await streamModel(
      runtimeModel.model,
      normalizeContext({ messages: [{ role: 'user', content: 'Say OK.', timestamp: Date.now() }] }),
      { apiKey, signal: end.signal, fetch: request, onPayload: initializer.createPayloadHandler() as never },
    )
    for await (const event of events) {
      if (event.type === 'error') giveUp('other', event.error.errorMessage)
      // The first event after `start` settles it, so the rest of the answer isn't awaited.
      if (event.type !== 'start') break
    }
  } catch (error) {
    giveUp('other', getErrorMessage(error))
  } finally {
    clearTimeout(timer)
    // Also stops an answer that is still streaming; `problem` stays unset, as only `giveUp` sets
    // it.
    end.abort()
  }
  return problem
}

function explainRefusal(status: number, body: string): [kind: ModelProblem['kind'], detail: string] {
  if (status === 401 || /API key not valid|invalid_api_key/.test(body)) return ['key', body]
  // A 503 with a JSON body gives `503: {…}`; with an HTML page it gives just `HTTP 503`.
  return [
    status === 404 || status === 405 ? 'model' : 'other',
    body.startsWith('{') ? `${status}: ${body}` : `HTTP ${status}`,
  ]
}
