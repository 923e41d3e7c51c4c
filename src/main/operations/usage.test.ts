import { beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { recordTokenUsage } from '#main/database/usage-counters.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import { usageOperations } from './usage.ts'

provideTemporaryHome()
const call = serveToPage(usageOperations)

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())

test('a failed read still answers lists, which the page can show', async () => {
  const store = SystemConfigStore.getInstance()
  recordTokenUsage(store.getDb(), 'm', 1, 2)
  const range = { startDate: '2000-01-01', endDate: '9999-12-31' }
  expect(await call('token-usage:get', range)).toMatchObject({ success: true, records: [{ modelId: 'm' }] })
  expect(await call('model-quota:get-status')).toEqual({ success: true, quota: null, quotas: [] })

  const error = vi.spyOn(console, 'error').mockReturnValue()
  store.getDb().exec('DROP TABLE token_usage_daily')
  expect(await call('token-usage:get', range)).toMatchObject({ success: false, records: [] })
  expect(error.mock.calls[0]?.[0]).toContain('[IPC] 获取 Token 用量失败:')
  vi.spyOn(store, 'getModelConfigProfiles').mockImplementation(() => {
    throw new Error('disk I/O error')
  })
  expect(await call('model-quota:get-status')).toEqual({ success: false, quota: null, quotas: [] })
  expect(await call('quota:refresh', { type: 'video' })).toEqual({ success: false, quota: null, quotas: [] })
  vi.restoreAllMocks()
})
