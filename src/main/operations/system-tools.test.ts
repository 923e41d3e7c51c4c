import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { findChromeExecutable } from '#main/browser/chrome-launcher.ts'
import { skipWaits } from '#test/support/skip-waits.ts'
import { launchChrome } from './system-tools.ts'

let debuggingPort: Server
let port: number
/** What the port answers to one probe after the other. */
let statuses: number[]

beforeEach(async () => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  debuggingPort = createServer((_, response) => response.writeHead(statuses.shift() ?? 404).end('{}'))
  await new Promise<void>((resolve) => debuggingPort.listen(0, '127.0.0.1', resolve))
  port = (debuggingPort.address() as AddressInfo).port
})

afterEach(() => {
  vi.restoreAllMocks()
  debuggingPort.close()
})

it('answers once Chrome listens, and starts no second one', async () => {
  const launch = vi.fn(() => ({ chromePath: '/chrome', userDataDir: '/profile', args: [] }))
  const waits = skipWaits()
  for (const [answers, success, message, starts] of [
    [[200], true, `Chrome 已在运行（端口 ${port}）`, 0],
    [[404, 404, 404, 200], true, `Chrome 已启动，远程调试端口: ${port}`, 1],
    [[], false, 'Chrome 启动超时，请检查是否正确安装', 1],
  ] as const) {
    statuses = [...answers]
    launch.mockClear()
    expect(await launchChrome(port, launch)).toEqual({ success, message })
    expect(launch).toHaveBeenCalledTimes(starts)
  }
  expect(waits).toEqual(Array(3 + 10).fill(1000))
})

it('says in the user’s words why there is no Chrome, and asks no other machine', async () => {
  statuses = []
  const fail = (text: string) => () => {
    throw new Error(text)
  }
  expect(await launchChrome(port, fail('Chrome 浏览器未安装或不在默认路径，请安装'))).toEqual({
    success: false,
    message: 'Chrome 浏览器未安装或不在默认路径',
  })
  expect(await launchChrome(port, fail('EACCES'))).toEqual({ success: false, message: '启动失败: EACCES' })
  expect(await launchChrome(`${port}@example.com`)).toMatchObject({ success: false })
})

it('finds Chrome where it is installed, else on the search path', () => {
  const find = (platform: NodeJS.Platform, installed: string, environment = {}) =>
    findChromeExecutable({ platform, environment, exists: (file) => file === installed })
  const windowsChrome = 'C:\\Users\\Ada\\AppData\\Local\\Google\\Chrome\\Application\\chrome.exe'
  expect(find('win32', windowsChrome, { USERPROFILE: 'C:\\Users\\Ada' })).toBe(windowsChrome)
  expect(find('linux', '/opt/bin/chromium', { PATH: '/bin:/opt/bin' })).toBe('/opt/bin/chromium')
  expect(find('darwin', '/usr/bin/safari', { PATH: '/usr/bin' })).toBeUndefined()
})
