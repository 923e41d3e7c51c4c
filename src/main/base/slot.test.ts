/*
 * Takes one slot through replacing and emptying, with a mock as its closer, and shows that the
 * name stays taken even after the slot has been emptied.
 */
import { expect, test, vi } from 'vitest'
import { createSlot, emptySlots } from './slot.ts'

test('a slot closes what it no longer holds, and names what was left in it', () => {
  const close = vi.fn()
  const slot = createSlot('first thing', close)
  slot.set('old')
  slot.set('old')
  expect(close).not.toHaveBeenCalled()
  slot.set('new')
  expect(close.mock.calls).toEqual([['old']])

  expect(emptySlots()).toEqual(['first thing'])
  expect(close).toHaveBeenLastCalledWith('new')
  expect([slot.get(), emptySlots()]).toEqual([undefined, []])
  expect(() => createSlot('first thing')).toThrow('There are two slots named first thing.')
})
