/*
 * Runs the two text helpers over tables of input and expected output.
 */
import { expect, test } from 'vitest'
import { formatTaskDuration, sanitizeNotificationError } from './notice-texts.ts'

test('durations read as people say them', () => {
  // Object keys are strings, hence `Number` below. Seconds are cut, not rounded: 59999 gives 59.
  const cases = { '-1': '0 秒', 59999: '59 秒', 60000: '1 分钟', 61000: '1 分 1 秒', 3600000: '60 分钟' }
  for (const [duration, text] of Object.entries(cases))
    expect(formatTaskDuration(Number(duration))).toBe(text)
})

test('a notification tells the reason without secrets, places and stack frames', () => {
  // In the last row 150 emoji take 300 UTF-16 units; exactly 100 whole ones must remain, so the
  // limit counts code points.
  const cases: [string | undefined, string][] = [
    [undefined, '请打开 Korvane 查看详情'],
    ['\n at x (a.ts:1:1)\n', '请打开 Korvane 查看详情'],
    ['\r\n\n  网络断开 \r\n    at run (/home/me/a.ts:1:1)', '网络断开'],
    ['401 bearer abc.def, token: xyz; api_key=1', '401 Bearer [已隐藏], token=[已隐藏]; api_key=[已隐藏]'],
    [
      'bad tvly-12345678 at https://a.b/c in ~/x/y and C:\\a',
      'bad [已隐藏] at [链接] in [本地路径] and [本地路径]',
    ],
    ['😀'.repeat(150), '😀'.repeat(100)],
  ]
  for (const [error, text] of cases) expect(sanitizeNotificationError(error)).toBe(text)
})
