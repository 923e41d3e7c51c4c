/*
 * Guards the tables of operations, events and page functions against doubled names and lost
 * entries. The totals are written out by hand, so whoever adds or removes an entry has to change
 * them here as well.
 */
import { expect, it } from 'vitest'
import { legacyEnvelopeMethods } from '#transports/contracts/legacy-envelope.ts'
import { BRIDGE_CALLS, BRIDGE_EVENTS } from '#types/bridge.ts'
import { EVENTS, IPC_CHANNELS, OPERATIONS } from '#types/channels.ts'
import { registerConfigIpcHandlers } from './handler-groups.ts'

it('names every operation and event once', () => {
  const operations = Object.values(OPERATIONS)
  const events = Object.values(EVENTS)
  expect([operations.length, events.length]).toEqual([168, 34])
  // The 168 operations and 34 events make 202 distinct names only if none occurs twice, be it
  // within one table or across both.
  expect(new Set([...operations, ...events]).size).toBe(202)
  expect(Object.keys(IPC_CHANNELS)).toHaveLength(171)
  expect(legacyEnvelopeMethods.size).toBe(33)
})

it('gives the page one function for each operation and event that it uses', () => {
  const called = Object.values(BRIDGE_CALLS).map(([operation]) => operation)
  expect(called).toHaveLength(155)
  expect(new Set(called).size).toBe(155)

  // The task monitor's events sit one level deeper, so they are lifted out and the count covers
  // both levels.
  const { taskMonitor, ...events } = BRIDGE_EVENTS
  const followed = Object.values({ ...events, ...taskMonitor })
  expect(followed).toHaveLength(24)
  expect(new Set(followed).size).toBe(24)
})

it('serves every operation to the window by one handler', () => {
  const served: string[] = []
  const shell = { handle: (channel: string) => served.push(channel) }
  const context = { getGateway: () => undefined }
  registerConfigIpcHandlers(shell, context)

  expect(served.toSorted()).toEqual([
    'app-setting:get',
    'app-setting:save',
    'name-config:get',
    'name-config:save-user-name',
  ])
})
