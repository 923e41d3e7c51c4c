import { afterEach, expect, test, vi } from 'vitest'
import { emptySlots } from '#main/base/slot.ts'
import {
  type DecisionRequest,
  requestSmartDecision,
  VAD_DECISION_KEY_URL,
  VAD_DECISION_URL,
} from './smart-decision-client.ts'

afterEach(() => {
  emptySlots()
  vi.unstubAllGlobals()
})

const questions: DecisionRequest['questions'] = {
  q: { type: 'choice', instructions: '选', criteria: { a: 'A', none: '无' } },
}

/** Answers each request for a key and each for a decision in turn. */
function serve(keys: Response[], decisions: Response[]) {
  const requests: [string, RequestInit | undefined][] = []
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    requests.push([url, init])
    return (url === VAD_DECISION_KEY_URL ? keys : decisions).shift()
  })
  return requests
}

test('a decision is asked for with a key that is fetched once', async () => {
  const key = () => Response.json({ success: true, apiKey: ' key ' })
  const record = { answers: { q: { choice: 'a' } } }
  const requests = serve(
    [Response.json({ success: false }), key()],
    [Response.json(record), Response.json({})],
  )
  await expect(requestSmartDecision({ state: ' ', questions })).rejects.toThrow('state 不能为空')
  await expect(requestSmartDecision({ state: 's', questions: {} })).rejects.toThrow('至少需要包含一个问题')
  expect(requests).toEqual([])

  await expect(requestSmartDecision({ state: 's', questions })).rejects.toThrow(
    '获取 Vad API Key 失败（HTTP 200 ）',
  )
  expect(await requestSmartDecision({ state: 's', questions })).toEqual(record)
  expect(await requestSmartDecision({ state: 's', questions })).toEqual({})
  expect(requests.map(([url]) => url)).toEqual([
    VAD_DECISION_KEY_URL,
    VAD_DECISION_KEY_URL,
    VAD_DECISION_URL,
    VAD_DECISION_URL,
  ])
  const { headers, body } = requests[2]![1]!
  expect(headers).toMatchObject({ Authorization: 'Bearer key' })
  expect(JSON.parse(String(body))).toEqual({ model: '~typesafe/vad-latest', state: 's', questions })
})

test.each<[Response, string]>([
  [Response.json({ error: { code: 1 } }, { status: 401 }), '（HTTP 401）：{"code":1}'],
  [new Response('', { status: 500, statusText: 'Broken' }), '（HTTP 500）：Broken'],
  [new Response('busy', { status: 503 }), '（HTTP 503）：busy'],
  [Response.json([]), 'Vad 智能决策返回了无效结果'],
])('a refusal says why', async (answer, message) => {
  serve([Response.json({ success: true, apiKey: 'key' })], [answer])
  await expect(requestSmartDecision({ state: 's', questions })).rejects.toThrow(message)
})
