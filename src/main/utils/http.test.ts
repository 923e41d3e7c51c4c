/*
 * Exercises the HTTP helpers against a real local server, which each test starts with its own
 * listener and which is closed after the test. The cases cover reading bodies by content type,
 * request headers and bodies, requests that fail or break off, and downloads.
 */
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { downloadFile, httpGet, httpPost } from './http.ts'

let server: Server | undefined

async function serve(listener: RequestListener): Promise<string> {
  server = createServer(listener)
  // Port 0 lets the system choose a free port, which can be read from `address()` only once the
  // server is listening.
  await new Promise<void>((resolve) => server?.listen(0, '127.0.0.1', resolve))
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

afterEach(() => {
  vi.restoreAllMocks()
  // `close` alone would wait for open requests, and `/silent` is never answered.
  server?.closeAllConnections()
  server?.close()
  server = undefined
})

test('the answer carries status and body by content type', async () => {
  const url = await serve((request, response) => {
    const answers: Record<string, [number, string, string | Buffer]> = {
      '/json': [404, 'application/json; charset=utf-8', '{"a":1}'],
      '/broken': [200, 'application/json', '{bad'],
      '/text': [500, 'text/plain', 'oops'],
      '/gbk': [200, 'text/html; charset=gbk', Buffer.from([0xc4, 0xe3])],
      '/binary': [200, 'image/png', 'x'],
    }
    const [status, type, body] = answers[request.url ?? ''] ?? [200, 'text/plain', '']
    response.writeHead(status, { 'content-type': type }).end(body)
  })
  expect(await httpGet(`${url}/json`)).toEqual({
    ok: false,
    status: 404,
    statusText: 'Not Found',
    data: { a: 1 },
  })
  // Broken JSON costs only the data: the status still counts as a success.
  expect(await httpGet(`${url}/broken`)).toEqual({ ok: true, status: 200, statusText: 'OK', data: undefined })
  expect(await httpGet(`${url}/text`)).toMatchObject({ ok: false, status: 500, data: 'oops' })
  expect(await httpGet(`${url}/gbk`)).toMatchObject({ ok: true, data: '你' })
  expect(await httpGet(`${url}/binary`)).toMatchObject({ ok: true, data: undefined })
})

test('a request carries JSON unless the caller says otherwise', async () => {
  const url = await serve(async (request, response) => {
    const body = (await request.toArray()).join('')
    response.writeHead(200, { 'content-type': 'application/json' })
    response.end(JSON.stringify([request.method, request.headers['content-type'], body]))
  })
  expect((await httpPost(url, { a: 1 })).data).toEqual(['POST', 'application/json', '{"a":1}'])
  // The caller's content type replaces the JSON default, and the string goes out without quotes
  // around it.
  const form = { headers: { 'content-type': 'text/plain' } }
  expect((await httpPost(url, 'a=1', form)).data).toEqual(['POST', 'text/plain', 'a=1'])
})

test('a request without an answer is a result, never a rejection', async () => {
  const url = await serve((request, response) => {
    if (request.url === '/cut') response.writeHead(200, { 'content-type': 'text/plain' }).write('half')
    // The status and half a text have been sent by then, so the failure hits the reading of the
    // body, not the start of the response.
    if (request.url === '/cut') setTimeout(() => response.destroy(), 5)
  })
  const networkError = { ok: false, status: 0, statusText: 'Network Error' }
  expect(await httpGet(`${url}/silent`, { timeout: 20 })).toMatchObject({
    ...networkError,
    error: expect.stringContaining('超时'),
  })
  expect(await httpGet(`${url}/cut`)).toMatchObject({ ...networkError, error: expect.any(String) })
  // The signal is aborted before the call, so the request fails at once and needs no timeout.
  expect(await httpGet(`${url}/silent`, { signal: AbortSignal.abort() })).toMatchObject(networkError)
  expect(await httpGet('no address')).toMatchObject(networkError)
})

test('a download gives bytes, or null and a log line', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const url = await serve((request, response) => {
    response.writeHead(request.url === '/file' ? 200 : 404).end(Buffer.from([0, 255]))
  })
  // Byte 255 never occurs in valid UTF-8, so a detour through text would change it.
  expect([...((await downloadFile(`${url}/file`)) ?? [])]).toEqual([0, 255])
  expect(await downloadFile(`${url}/none`)).toBeNull()
  expect(error.mock.calls).toEqual([['[Download Error] HTTP 404: Not Found']])
})
