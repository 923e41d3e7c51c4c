import { afterEach, expect, test, vi } from 'vitest'
import { createLogger } from './logger.ts'

afterEach(() => vi.restoreAllMocks())

test('every entry is one tagged text, errors with their place and cause', () => {
  const info = vi.spyOn(console, 'log').mockReturnValue()
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const logger = createLogger('Demo')

  logger.info('已连接', { tab: 'a', retries: 2 }, 3, undefined)
  expect(info.mock.calls).toEqual([['[Demo] 已连接 {"tab":"a","retries":2} 3 undefined']])

  logger.error('失败:', new Error('boom\n[Other] forged', { cause: new Error('disk full') }))
  const lines = String(error.mock.calls[0]?.[0]).split('\n')
  expect(lines.slice(0, 2)).toEqual(['[Demo] 失败: boom', '  [Other] forged'])
  expect(lines.at(-1)).toBe('  cause: disk full')
  expect(lines.some((line) => line.includes('logger.test.ts'))).toBe(true)
})

test('secrets never reach the log, whatever form they come in', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const request = { headers: { Authorization: 'Bearer S3CRET-S3CRET-S3CRET' } }
  const body = JSON.stringify({ appSecret: 'S3CRET' })
  const values: unknown[] = [
    { apiKey: 'S3CRET', encodingAESKey: 'S3CRET', env: { BOT_TOKEN: 'S3CRET"S3CRET' } },
    Object.assign(new Error('401'), { config: request }),
    body,
    { body },
    'https://user:S3CRET@example.com/v1?key=S3CRET&alt=sse',
    'authorization: Bearer S3CRET-S3CRET-S3CRET',
    'OPENAI_API_KEY=S3CRET node',
    'Incorrect key: sk-S3CRETS3CRETS3CRET',
  ]
  for (const value of values) createLogger('Demo').warn('value', value)
  expect(warn).toHaveBeenCalledTimes(values.length)
  for (const [line] of warn.mock.calls) {
    expect(line).not.toContain('S3CRET')
  }
  expect(warn.mock.calls[4]?.[0]).toBe('[Demo] value https://***@example.com/v1?key=***&alt=sse')
})
