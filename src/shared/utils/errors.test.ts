/*
 * Shows how thrown values of many shapes become one readable text, what is hidden in a text before
 * it leaves the host, and what counts as a cancellation.
 */
import { expect, test } from 'vitest'
import { getErrorMessage, getSafeErrorMessage, isAbortError, sanitizeExternalUrls } from './errors.ts'

test('any thrown value gives a readable text', () => {
  const refused = new TypeError('fetch failed', { cause: new Error('connect ECONNREFUSED 127.0.0.1:9222') })
  const cyclic: Record<string, unknown> = {}
  // A cycle makes `JSON.stringify` throw, so this value ends at the fallback text.
  cyclic.self = cyclic
  const cases: [unknown, string][] = [
    [new Error('boom'), 'boom'],
    [refused, 'fetch failed: connect ECONNREFUSED 127.0.0.1:9222'],
    // What `fetch` gives when every address of a host refused.
    [
      new TypeError('fetch failed', { cause: Object.assign(new AggregateError([]), { code: 'ETIMEDOUT' }) }),
      'fetch failed: ETIMEDOUT',
    ],
    ['text', 'text'],
    [{ message: 'from a record' }, 'from a record'],
    [{ code: 7 }, '{"code":7}'],
    [new RangeError(), 'RangeError'],
    [undefined, '未知错误'],
    ['', '未知错误'],
    [cyclic, '未知错误'],
  ]
  for (const [thrown, message] of cases) expect(getErrorMessage(thrown)).toBe(message)
})

test('outside addresses are hidden and everything around them stays', () => {
  // The address ends before the double quote, and the closing parenthesis and full stop are left
  // out because an address may not end in them.
  expect(
    sanitizeExternalUrls('502 {"url":"https://api.example.com/v1?a=1","code":7} (wss://x.example:80/a).'),
  ).toBe('502 {"url":"[外部地址]","code":7} ([外部地址]).')
  expect(sanitizeExternalUrls("{'url':'https://api.example.com/v1','code':429}")).toBe(
    "{'url':'[外部地址]','code':429}",
  )
  // Chinese characters don't belong to the address pattern, so the address ends without a space.
  expect(sanitizeExternalUrls('请求https://api.example.com/v1超时')).toBe('请求[外部地址]超时')
  expect(sanitizeExternalUrls('http://127.0.0.1:9222/json')).toBe('http://127.0.0.1:9222/json')
  // After the four numbers a port, a path or the end must follow, so a longer host name that only
  // begins like the local one is hidden.
  expect(sanitizeExternalUrls('http://127.0.0.1.example.com/')).toBe('[外部地址]')
})

test('a safe message holds neither addresses nor keys and keeps the words that callers search', () => {
  const error = new Error('API 请求超时，请检查网络连接: api.example.com/models?key=AIzaSecret')
  expect(getSafeErrorMessage(error)).toBe('API 请求超时，请检查网络连接: api.example.com/models?key=***')
})

test('only an error named AbortError is a cancellation', () => {
  const controller = new AbortController()
  // Without a reason of its own, `abort` supplies an error named AbortError.
  controller.abort()
  expect(isAbortError(controller.signal.reason)).toBe(true)
  // The same word as a message or as a bare text doesn't count.
  for (const other of [new Error('AbortError'), 'AbortError', null]) expect(isAbortError(other)).toBe(false)
})
