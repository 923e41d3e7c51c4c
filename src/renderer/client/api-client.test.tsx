/*
 * Checks how `ApiClient` reaches a stubbed desktop bridge and its channels, and how
 * `unwrapResultData` finds the payload of an answer. The stubs are replaced between calls, which
 * works because the client looks the bridge up at each access.
 */
import { expect, it, vi } from 'vitest'
import { stubBridge } from '#test/support/render.tsx'
import type { KorvaneBridge } from '#types/bridge.ts'
import { ApiClient } from './api-client.ts'
import { unwrapResultData } from './unwrap-result-data.ts'

it('calls the bridge that is there now, with what the page leaves out filled in', async () => {
  const addRecentFile = vi.fn<KorvaneBridge['addRecentFile']>()
  stubBridge({ addRecentFile })
  await ApiClient.addRecentFile('tab', '/file')
  expect(addRecentFile).toHaveBeenCalledExactlyOnceWith('tab', '/file', 'write')

  const closeTab = vi.fn(async () => ({ success: true }) as const)
  stubBridge({ closeTab })
  await expect(ApiClient.closeTab('tab')).resolves.toEqual({ success: true })
  // An older bridge without the event.
  expect(() => ApiClient.onClearChat(() => {})()).not.toThrow()
})

it('follows the updater over its own channels and ends with their handles', () => {
  const heard: unknown[] = []
  const listeners = new Map<string, (...payload: unknown[]) => void>()
  const removeListener = vi.fn()
  stubBridge(
    {},
    {
      // The listener doubles as the handle here, so the last expectation can prove that
      // unsubscribing passes on what `on` returned.
      on(event, listener) {
        listeners.set(event, listener)
        return listener
      },
      removeListener,
    },
  )
  const end = ApiClient.onUpdateError((error) => heard.push(error.message))
  // An event without a payload must still give the listener an error with a message, hence the
  // default text in the first place of `heard`.
  listeners.get('update-error')?.()
  listeners.get('update-error')?.({ message: 'no space' })
  expect(heard).toEqual(['更新失败', 'no space'])
  end()
  expect(removeListener).toHaveBeenCalledExactlyOnceWith('update-error', listeners.get('update-error'))
})

// The cases are a wrapped answer, one without `data` that is returned whole, and null, which
// becomes an empty record.
it.each([
  [{ success: true, data: { config: 1 } }, { config: 1 }],
  [
    { success: true, config: 1 },
    { success: true, config: 1 },
  ],
  [null, {}],
])('finds the answer itself in %o', (answer, expected) => {
  expect(unwrapResultData(answer)).toEqual(expected)
})
