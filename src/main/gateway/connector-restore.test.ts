/*
 * Runs the restoring and the automatic start of connectors against a temporary configuration
 * store, with stub platforms whose connectors only record that they were started. Two rows carry
 * ids of older versions and one a present id, so renaming, default accounts and a failing start
 * meet in one pass.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatConnector, ConnectorSettings } from '#main/connectors/chat-connector.ts'
import { ConnectorManager } from '#main/connectors/connector-manager.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { autoStartConnectors, type ConnectorPlatform, restoreConnectors } from './connector-restore.ts'

provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})

test('connectors keep their settings under their present ids; one that fails is switched off', async () => {
  const started: string[] = []
  const platform = (name: string): ConnectorPlatform => ({
    name,
    create: (_manager, id) =>
      ({
        id,
        config: {
          load: async () =>
            SystemConfigStore.getInstance().getConnectorConfig(id) as ConnectorSettings | null,
          validate: () => true,
        },
        initialize: async () => {},
        start: async () => {
          if (id === 'feishu-1') throw new Error('offline')
          started.push(id)
        },
      }) as unknown as ChatConnector,
  })
  const store = SystemConfigStore.getInstance()
  store.saveConnectorConfig('feishu', '飞书', { appId: 'a' }, true)
  // This id begins with 'wecom-' and would count as an account of the 'wecom' platform if the
  // renames didn't run before the ids are collected.
  store.saveConnectorConfig('wecom-kf', '客服', { wsKey: 'k' }, true)
  store.saveConnectorConfig('feishu-3', '飞书 3', {}, false)

  const manager = new ConnectorManager()
  restoreConnectors(manager, ['feishu', 'wecom', 'smart-kf'].map(platform))
  // The row of feishu-1 is written only by the rename, after that of feishu-3. No row is left for
  // 'wecom', so it gets a first account.
  expect(manager.getAllConnectors().map(({ id }) => id)).toEqual([
    'feishu-3',
    'feishu-1',
    'wecom-1',
    'smart-kf',
  ])
  expect(store.getConnectorConfig('feishu')).toBeNull()
  expect(store.getConnectorConfig('smart-kf')).toEqual({ config: { wsKey: 'k' }, enabled: true })

  await autoStartConnectors(manager)
  // feishu-3 is stored as disabled, wecom-1 has no row, and feishu-1 throws.
  expect(started).toEqual(['smart-kf'])
  expect(store.getConnectorConfig('feishu-1')).toEqual({ config: { appId: 'a' }, enabled: false })
})
