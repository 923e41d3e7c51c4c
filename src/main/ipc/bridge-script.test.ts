/*
 * Runs the built script in a fresh VM context, as the window does before its page, and examines
 * the two globals that it leaves there. The host below takes the shell's part: calls land in one
 * mock, and events reach the listeners kept in a map, which `send` walks. Map and recorded calls
 * are emptied before each test and a new page is made, so neither subscriptions nor calls carry
 * over.
 */
import { createContext, runInContext } from 'node:vm'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { HostConnection } from '#shared/bridge.ts'
import type { ChannelListener, HostChannels, KorvaneBridge } from '#types/bridge.ts'
import { buildBridgeScript } from './bridge-script.ts'

interface PageGlobals {
  korvane: KorvaneBridge
  hostChannels: HostChannels
}

const listeners = new Map<string, Set<ChannelListener>>()
const send = (event: string, ...payload: unknown[]) => {
  for (const listener of listeners.get(event) ?? []) listener(...payload)
}

const invoke = vi.fn(async (..._request: unknown[]): Promise<unknown> => 'answer')
/**
 * Cloning throws on values such as functions, so a bridge call that let one slip into its request
 * would fail here.
 */
const host: HostConnection = {
  platform: 'linux',
  // Values cross to the host as copies.
  invoke: (...request) => invoke(...structuredClone(request)),
  on(event, listener) {
    const eventListeners = listeners.get(event) ?? new Set()
    listeners.set(event, eventListeners.add(listener))
    return () => eventListeners.delete(listener)
  },
  getPathForFile(file) {
    if (file.name === 'dropped.txt') return '/home/user/dropped.txt'
    throw new Error('No path')
  },
}

let page: PageGlobals

beforeEach(() => {
  listeners.clear()
  invoke.mockClear()
  // Besides the JavaScript built-ins the context holds just the host and a console, so a script
  // that leaned on Node globals such as `process` would fail.
  const context = createContext({ __korvaneHost: host, console: { log: vi.fn() } })
  runInContext(buildBridgeScript(), context)
  page = context as unknown as PageGlobals
})

describe('the page globals', () => {
  it('are all that the script leaves, and the page cannot replace them', () => {
    expect(page).not.toHaveProperty('__korvaneHost')
    for (const name of ['korvane', 'hostChannels']) {
      expect(Object.getOwnPropertyDescriptor(page, name)).toMatchObject({
        writable: false,
        configurable: false,
      })
    }
    expect(Object.isFrozen(page.korvane)).toBe(true)
  })
})

describe('korvane', () => {
  // A view of the last two of four samples. Its `buffer` still spans all four, so sending that as
  // it is would pass on 1, 2, 3, 4, whereas the request below must hold 3 and 4 alone.
  const samples = new Float32Array([1, 2, 3, 4]).subarray(2)

  // Each row pairs the request that the host must receive with the page's call that causes it.
  // Options are normalised on the way: an `isSupplementary` of 1 arrives as false, and export
  // choices that were left out arrive as false too.
  it.each<[request: unknown[], call: (korvane: KorvaneBridge) => Promise<unknown>]>([
    [['tab:rename', { tabId: 't', title: 'x' }], (korvane) => korvane.renameTab('t', 'x')],
    [['tab:get-all'], (korvane) => korvane.getAllTabs()],
    [['tab:create', {}], (korvane) => korvane.createTab()],
    [
      ['file-drawer:set-bound-folder', { tabId: 't', boundFolder: null }],
      (korvane) => korvane.setTabBoundFolder('t', null),
    ],
    [['skill-manager', { action: 'list' }], (korvane) => korvane.skillManager({ action: 'list' })],
    [['connector:create-feishu', {}], (korvane) => korvane.connectorCreateFeishu()],
    [
      ['message:send', { content: 'hi', sessionId: 't', isSupplementary: false }],
      (korvane) => korvane.sendMessage('hi', 't', undefined, { isSupplementary: 1 as unknown as boolean }),
    ],
    [
      [
        'message:send',
        { content: 'a', sessionId: 't', displayContent: 'b', isSupplementary: true, userMessageId: 'u' },
      ],
      (korvane) => korvane.sendMessage('a', 't', 'b', { isSupplementary: true, userMessageId: 'u' }),
    ],
    [
      [
        'tab:export-agent',
        {
          tabId: 't',
          skillNames: ['s'],
          includeMemory: true,
          includeHistory: false,
          includeProjectDirectory: false,
        },
      ],
      (korvane) => korvane.exportAgent('t', ['s'], { includeMemory: true, password: '' }),
    ],
    [['image:read', { path: '/a.png', userSelected: false }], (korvane) => korvane.readImage('/a.png')],
    [['tab:switch', { tabId: 't' }], (korvane) => korvane.switchTab('t')],
    [
      ['tab:switch', { tabId: 't', activate: false }],
      (korvane) => korvane.switchTab('t', { activate: false }),
    ],
    [
      ['whisper:transcribe', { audioBuffer: new Float32Array([3, 4]).buffer, language: 'zh' }],
      (korvane) => korvane.whisperTranscribe(samples, 'zh'),
    ],
  ])('sends %j', async (request, call) => {
    expect(await call(page.korvane)).toBe('answer')
    // One request in the list means exactly one call. The strict comparison also tells a missing
    // key from one set to undefined, so `switchTab('t')` must send no `activate` key at all.
    expect(invoke.mock.calls).toStrictEqual([request])
  })

  it('passes on the failure of a handler', async () => {
    invoke.mockRejectedValueOnce(new Error('Gateway 未初始化'))
    await expect(page.korvane.getAllTabs()).rejects.toThrow('Gateway 未初始化')
  })

  // The host keeps listeners in a set, which holds the same function only once. The bridge must
  // therefore wrap the listener anew for each subscription: both get `t`, and after one has ended
  // the other still gets `u`, three calls in all.
  it('gives every subscription a listener of its own', () => {
    const listener = vi.fn()
    const unsubscribe = page.korvane.onTabUpdated(listener)
    page.korvane.onTabUpdated(listener)
    send('tab:updated', { tabId: 't' })
    unsubscribe()
    send('tab:updated', { tabId: 'u' })
    expect(listener.mock.calls).toEqual([[{ tabId: 't' }], [{ tabId: 't' }], [{ tabId: 'u' }]])
  })

  it('drops the payload of events that only signal', () => {
    const listener = vi.fn()
    page.korvane.onModelConfigUpdate(listener)
    page.korvane.taskMonitor.onTasksCleared(listener)
    send('model-config:updated', { success: true })
    send('task-monitor:tasks-cleared', {})
    // An empty inner list is a call without arguments; a listener that was passed undefined would
    // not match.
    expect(listener.mock.calls).toEqual([[], []])
  })

  it('finds the path of a file, or answers the empty text', () => {
    expect(page.korvane.getPathForFile(new File([], 'dropped.txt'))).toBe('/home/user/dropped.txt')
    expect(page.korvane.getPathForFile(new File([], 'made-by-the-page.txt'))).toBe('')
  })
})

it('hostChannels invokes any channel and ends a subscription by its handle only', async () => {
  const { hostChannels } = page
  expect(hostChannels.platform).toBe('linux')
  await hostChannels.invoke('any:channel', 1, 'two')
  expect(invoke).toHaveBeenCalledWith('any:channel', 1, 'two')

  const listener = vi.fn()
  const handle = hostChannels.on('update-downloaded', listener)
  // Neither the listener itself nor the right handle under another event name may end the
  // subscription, so the first send still gets through. The matching pair then stops the second,
  // which leaves one call.
  hostChannels.removeListener('update-downloaded', listener)
  hostChannels.removeListener('update-error', handle)
  send('update-downloaded')
  hostChannels.removeListener('update-downloaded', handle)
  send('update-downloaded')
  expect(listener.mock.calls).toEqual([[]])
})
