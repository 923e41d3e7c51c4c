import { createSlot } from '#main/base/slot.ts'
import { httpGet } from '#main/utils/http.ts'
import { KORVANE_GATEWAY_ORIGIN, OPENROUTER_ORIGIN } from '#shared/config/endpoints.ts'
import { APP_VERSION } from '#shared/constants/app-info.ts'
import { isRecord } from '#shared/utils/json.ts'

export const VAD_DECISION_URL = `${OPENROUTER_ORIGIN}/api/alpha/decisions`
export const VAD_DECISION_KEY_URL = `${KORVANE_GATEWAY_ORIGIN}/get-vad`
export const VAD_DECISION_MODEL = '~typesafe/vad-latest'
const VAD_KEY_FETCH_TIMEOUT = 5000

export interface DecisionQuestion {
  type: 'choice' | 'noul' | 'score'
  instructions: string
  /** What each answer means. */
  criteria: Record<string, string>
}

export interface DecisionRequest {
  /** The facts to judge. */
  state: string
  questions: Record<string, DecisionQuestion>
}

/** As the service gives it: nothing in it is checked. */
export type DecisionRecord = Record<string, unknown>

/** Asks the decision model, once and for as long as it takes. */
export async function requestSmartDecision(
  { state, questions }: DecisionRequest,
  signal?: AbortSignal,
): Promise<DecisionRecord> {
  // Models write such requests, too.
  if (typeof state !== 'string' || !state.trim()) throw new Error('智能决策的 state 不能为空')
  if (!isRecord(questions)) throw new Error('智能决策的 questions 必须是对象')
  if (Object.keys(questions).length === 0) throw new Error('智能决策的 questions 至少需要包含一个问题定义')

  const response = await fetch(VAD_DECISION_URL, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${await getVadDecisionApiKey(signal)}`,
    },
    body: JSON.stringify({ model: VAD_DECISION_MODEL, state, questions }),
    signal,
  })
  const text = await response.text()
  const payload = parsePayload(text)
  if (!response.ok) {
    const error = isRecord(payload) && payload.error
    const message = error ? JSON.stringify(error) : text || response.statusText
    throw new Error(`Vad 智能决策请求失败（HTTP ${response.status}）：${message}`)
  }
  if (!isRecord(payload)) throw new Error('Vad 智能决策返回了无效结果')
  return payload
}

function parsePayload(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Never stored: each process fetches it anew. */
const decisionKey = createSlot<Promise<string>>('the decision key')

export function getVadDecisionApiKey(signal?: AbortSignal): Promise<string> {
  const known = decisionKey.get()
  if (known) return known
  const key = fetchKey(signal)
  decisionKey.set(key)
  key.catch(() => decisionKey.set(undefined))
  return key
}

async function fetchKey(signal?: AbortSignal): Promise<string> {
  const limit = AbortSignal.timeout(VAD_KEY_FETCH_TIMEOUT)
  const { ok, status, statusText, data } = await httpGet<{ success?: unknown; apiKey?: unknown }>(
    VAD_DECISION_KEY_URL,
    {
      headers: { 'User-Agent': `Korvane/${APP_VERSION}` },
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    },
  )
  const key = ok && data?.success === true && typeof data.apiKey === 'string' ? data.apiKey.trim() : ''
  if (!key) throw new Error(`获取 Vad API Key 失败（HTTP ${status} ${statusText}）`)
  return key
}
