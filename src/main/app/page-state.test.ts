/*
 * Calls the two page-state handlers directly and reads back what the store kept.
 */
import { expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { registerPageState } from './page-state.ts'

provideTemporaryHome()

test('keeps texts by name, apart from the settings, and refuses anything else', () => {
  const handle = vi.fn()
  registerPageState({ handle })
  // Relies on the order of registration: load first, then save.
  const [load, save] = handle.mock.calls.map(([, handler]) => handler)

  save({ 'draft:1': '"a"', 'draft:2': '"b"' })
  // null removes an entry; draft:2 stays.
  save({ 'draft:1': null })
  expect(load()).toEqual({ 'draft:2': '"b"' })
  for (const entries of [undefined, null, 'text', { name: 1 }]) expect(() => save(entries)).toThrow(TypeError)
})
