/*
 * Tests connector settings and pairing records together, since both hang on the connector id but
 * live and die separately. Each test gets a fresh database and a fake clock that starts at 1000;
 * moving it to 2000 shows which stored times a later write changes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createConfigDatabase, failReadsOf } from '#test/support/config-store.ts'
import {
  deleteConnectorConfig,
  getAllConnectorConfigs,
  getConnectorConfig,
  saveConnectorConfig,
  setConnectorEnabled,
} from './connector-config.ts'
import type { Database } from './database.ts'
import {
  approvePairingRecord,
  deletePairingRecord,
  getAllPairingRecords,
  getPairingRecordByCode,
  getPairingRecordByUser,
  isAdminUser,
  savePairingRecord,
  setAdminPairing,
} from './pairing-records.ts'

let db: Database

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
  db = createConfigDatabase()
})

afterEach(() => {
  vi.useRealTimers()
  db.close()
})

test('a connector keeps its creation time and loses nothing but its own row', () => {
  saveConnectorConfig(db, 'feishu-1', '飞书 1', { appId: 'a' }, true)
  savePairingRecord(db, 'feishu-1', 'ann', 'CODE01')
  vi.setSystemTime(2000)
  // The left-out `enabled` falls back to false, so this save also switches the connector off.
  saveConnectorConfig(db, 'feishu-1', '飞书', { appId: 'b' })
  // There is no row for this id, and the update must not make one: the list below holds a single
  // entry.
  setConnectorEnabled(db, 'feishu-2', true)

  expect(getAllConnectorConfigs(db)).toEqual([
    { connectorId: 'feishu-1', connectorName: '飞书', enabled: false, config: { appId: 'b' } },
  ])
  const times = db.prepare('SELECT created_at, updated_at FROM connector_config').get()
  expect(times).toEqual({ created_at: 1000, updated_at: 2000 })

  // Written past `saveConnectorConfig`, which could only store valid JSON. Enabling afterwards
  // leaves the broken text alone, and it reads as `{}`.
  db.exec("UPDATE connector_config SET config_json = '{broken'")
  setConnectorEnabled(db, 'feishu-1', true)
  expect(getConnectorConfig(db, 'feishu-1')).toEqual({ config: {}, enabled: true })
  deleteConnectorConfig(db, 'feishu-1')
  expect(getConnectorConfig(db, 'feishu-1')).toBeNull()
  // Deleting the connector's settings leaves its pairing record in place.
  expect(getPairingRecordByUser(db, 'feishu-1', 'ann')).toEqual({ pairingCode: 'CODE01', approved: false })
})

test('pairing again starts from nothing, for this user on this connector only', () => {
  savePairingRecord(db, 'feishu-1', 'ann', 'CODE01', 'Ann', 'open-ann')
  savePairingRecord(db, 'feishu-2', 'ann', 'CODE02')
  approvePairingRecord(db, 'CODE01')
  // Approving an unknown code is no error and changes no record.
  approvePairingRecord(db, 'none')
  setAdminPairing(db, 'feishu-1', 'ann', true)
  // This record was never approved, so the list below shows that being administrator and being
  // approved are independent.
  setAdminPairing(db, 'feishu-2', 'ann', true)
  expect(getPairingRecordByCode(db, 'CODE01')).toEqual({
    connectorId: 'feishu-1',
    userId: 'ann',
    approved: true,
    openId: 'open-ann',
  })

  vi.setSystemTime(2000)
  // Same user and connector with a new code: the old code stops working, and approval,
  // administrator flag and open id are gone. The record of the same user on `feishu-2` keeps its
  // flag.
  savePairingRecord(db, 'feishu-1', 'ann', 'CODE03')
  expect(getPairingRecordByCode(db, 'CODE01')).toBeNull()
  // An empty connector id lists the records of all connectors.
  expect(getAllPairingRecords(db, '')).toEqual([
    {
      connectorId: 'feishu-1',
      userId: 'ann',
      pairingCode: 'CODE03',
      approved: false,
      isAdmin: false,
      createdAt: 2000,
      approvedAt: null,
    },
    expect.objectContaining({ connectorId: 'feishu-2', isAdmin: true, approved: false }),
  ])
  expect([isAdminUser(db, 'feishu-1', 'ann'), isAdminUser(db, 'feishu-2', 'ann')]).toEqual([false, true])
})

test('a code that another user holds is refused, and both records stay', () => {
  savePairingRecord(db, 'feishu-1', 'ann', 'CODE01')
  savePairingRecord(db, 'feishu-1', 'bob', 'CODE02')
  // Bob already has a record, which his new one would replace. The refusal must come without
  // losing it, so CODE02 still finds him below.
  expect(() => savePairingRecord(db, 'feishu-1', 'bob', 'CODE01')).toThrow('pairing_code')
  expect(getPairingRecordByCode(db, 'CODE01')?.userId).toBe('ann')
  expect(getPairingRecordByCode(db, 'CODE02')?.userId).toBe('bob')
  deletePairingRecord(db, 'feishu-1', 'bob')
  expect(getAllPairingRecords(db, 'feishu-1')).toHaveLength(1)
})

test('only the first user of a connector may become its administrator, whatever cannot be read', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The code is built from both ids, so users never clash, and a user who pairs again brings the
  // same code, which must not be refused as taken.
  const save = (connectorId: string, userId: string) =>
    savePairingRecord(db, connectorId, userId, `${connectorId}-${userId}`)
  // True marks the first record of a connector. Ann's second pairing answers false although she is
  // still its only user.
  expect([save('feishu-1', 'ann'), save('feishu-1', 'ann'), save('feishu-1', 'bob')]).toEqual([
    true,
    false,
    false,
  ])
  setAdminPairing(db, 'feishu-1', 'ann', true)

  // From here reads of the pairing table fail. Saving throws, as it can't tell whether Eve would
  // be first, while the lookups answer false, null or an empty list.
  const failure = failReadsOf(db, 'connector_pairing')
  expect(() => save('feishu-1', 'eve')).toThrow('disk I/O error')
  expect([isAdminUser(db, 'feishu-1', 'ann'), isAdminUser(db, 'feishu-1', 'eve')]).toEqual([false, false])
  expect([getPairingRecordByCode(db, 'feishu-1-ann'), getPairingRecordByUser(db, 'feishu-1', 'ann')]).toEqual(
    [null, null],
  )
  expect(getAllPairingRecords(db)).toEqual([])
  failure.mockRestore()
  // With reads working again, the failed save turns out to have stored nothing.
  expect(getAllPairingRecords(db).map(({ userId }) => userId)).not.toContain('eve')
})
