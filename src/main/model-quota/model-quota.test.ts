/*
 * Runs the quota check, both refreshes and the status list against a gateway whose answers each
 * test prescribes and whose queries it can inspect. Results are kept in the config store, so the
 * order of steps within a test matters: earlier answers shape later outcomes. Where expiry counts,
 * the clock is fixed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startHostedGateway } from '#test/support/hosted-gateway.ts'
import { skipWaits } from '#test/support/skip-waits.ts'
import { checkModelQuota, checkModelQuotaForConfig } from './model-quota-guard.ts'
import { refreshModelQuotaAfterServerBilling, refreshModelQuotaFromServer } from './model-quota-refresh.ts'
import { getAllModelQuotaStatuses } from './model-quota-status.ts'
import { applyServerModelQuotaUsage } from './stored-quota.ts'

provideTemporaryHome()
afterEach(() => vi.restoreAllMocks())

/**
 * Noon of 9 January 2026, as `Date` counts months from 0. It is local time in seconds, the unit of
 * `expireAt`, so the calendar day is the same in whatever time zone the tests run.
 */
const NOON = new Date(2026, 0, 9, 12).getTime() / 1000
const DAY = 24 * 60 * 60

function saveProfiles(...profiles: { apiKey: string; baseUrl: string; modelId?: string }[]) {
  const store = SystemConfigStore.getInstance()
  const provider = { providerType: 'korvane', providerId: 'korvane', providerName: 'Korvane' }
  // A profile's own fields are spread last, so a given `modelId` replaces the preset one. No name
  // is set, which is why the status list shows the model as label.
  store.saveModelConfigProfiles(
    profiles.map((profile) => ({ ...provider, modelId: 'deepseek-flash', ...profile })),
  )
  return store
}

test('the quota service decides whether a request may run', async () => {
  // The clock stands at the very moment of `expireAt: NOON`. That day still counts as valid, while
  // the day before has expired.
  vi.spyOn(Date, 'now').mockReturnValue(NOON * 1000)
  const usedUp = { status: 'denied', message: '模型 Token 配额已用完。请联系管理员增加配额。' }
  // The cases share one store and must run in this order. Once the limit of 100 is stored, answers
  // that tell only the count are judged by it: 99 passes, 100 does not. The expired case is over
  // the limit as well, so its message shows that expiry is checked first. An `expireAt` of 0 then
  // lifts the stored date.
  const cases: [answer: object | string | number, result: object][] = [
    [{ used: 120, limit: 0 }, { status: 'allowed' }],
    [{ used: 120, limit: 100 }, usedUp],
    // What an answer leaves out, an earlier one has told.
    [{ used: 99 }, { status: 'allowed' }],
    [{ used: 100 }, usedUp],
    [{ used: 1, expireAt: NOON }, { status: 'allowed' }],
    [
      { used: 120, expireAt: NOON - DAY },
      { status: 'denied', message: '模型配额已过期（到期日期 2026-01-08）。请联系管理员续期。' },
    ],
    [{ used: 1, expireAt: 0 }, { status: 'allowed' }],
    [502, { status: 'unavailable', error: '服务器配额查询失败: HTTP 502' }],
    [{ used: '1' }, { status: 'unavailable', error: '服务器未返回有效配额用量' }],
    ['<html>', { status: 'unavailable', error: expect.stringContaining('JSON') }],
  ]
  const answers = cases.map(([answer]) => answer)
  // Each check takes one answer off the list, so a check that asked twice or not at all would put
  // the later cases out of step.
  await using gateway = await startHostedGateway(() => answers.shift()!)
  const runtime = {
    getOriginalApiKey: () => 'sk-user-a&b',
    getBaseUrl: () => `${gateway.origin}/gpt/v1`,
    getModelId: () => 'gpt 5',
  }
  for (const [, result] of cases) expect(await checkModelQuota(runtime, gateway.origin)).toEqual(result)
  // The account is the part of the key after its last hyphen, here `a&b`. The ampersand and the
  // space in the model's name show that both reach the service unchanged.
  expect(gateway.quotaQueries[0]).toEqual({
    key: 'model:a&b',
    version: expect.stringMatching(/^\d/),
    modelId: 'gpt 5',
  })
})

test('requests that the gateway does not bill are decided without a query', async () => {
  // A query would be recorded and answered with a 500, so the empty list at the end proves that
  // key and address alone settled all three checks.
  await using gateway = await startHostedGateway(() => 500)
  const check = (apiKey: string, baseUrl: string) =>
    checkModelQuotaForConfig({ apiKey, baseUrl, modelId: 'm' }, gateway.origin)
  expect(await check('key', 'https://api.example/v1')).toEqual({ status: 'allowed' })
  expect(await check('', `${gateway.origin}/gpt`)).toEqual({ status: 'allowed' })
  // An unbilled address on the gateway's own origin is refused, unlike one of another origin.
  expect(await check('key', `${gateway.origin}/v1`)).toEqual({
    status: 'unavailable',
    error: '当前 Korvane 主模型地址未启用服务端计费',
  })
  expect(gateway.quotaQueries).toEqual([])
})

test('a late answer never lowers a newer count', () => {
  const store = SystemConfigStore.getInstance()
  const apply = (used: number, lastUpdated?: number) => {
    applyServerModelQuotaUsage(store, 'a', 'model_quota_used_a', used, lastUpdated)
    return store.getAppSetting('model_quota_used_a')
  }
  // Each step starts from the count that the one before left. At the same time 10, the lower 400
  // loses and the higher 600 wins; 700 from time 9 is too old; 400 from time 11 is newer and may
  // lower the count. Without a time the number is taken as it is, and NaN is ignored.
  const steps: [number, number | undefined, string][] = [
    [500, 10, '500'],
    [400, 10, '500'],
    [600, 10, '600'],
    [700, 9, '600'],
    [400, 11, '400'],
    [300, undefined, '300'],
    [Number.NaN, undefined, '300'],
  ]
  for (const [used, lastUpdated, stored] of steps) expect(apply(used, lastUpdated)).toBe(stored)
})

test('the settings pages see each account once, as the server last reported it', async () => {
  const answers: Record<string, object> = {
    'model:a': { used: 50, limit: 50, expireAt: NOON },
    'model:whole': { used: 3, limit: 0 },
  }
  await using gateway = await startHostedGateway(({ key }) => answers[key!]!)
  const baseUrl = `${gateway.origin}/gpt`
  const store = saveProfiles(
    { apiKey: 'first-a', baseUrl, modelId: 'gpt-5' },
    { apiKey: 'second-a', baseUrl },
    { apiKey: 'x-other', baseUrl: 'https://api.example' },
    { apiKey: 'whole', baseUrl },
  )
  store.setAppSetting('model_quota_key', 'a')
  expect(getAllModelQuotaStatuses(store, gateway.origin)).toEqual([
    expect.objectContaining({ suffix: 'a', used: 0, expiryDate: '', exhausted: false, expired: false }),
    expect.objectContaining({ suffix: 'whole' }),
  ])

  // Without an id the default profile is refreshed, here account `a`. The account `other` has a
  // foreign address and is skipped, so three calls make two queries.
  await refreshModelQuotaFromServer(store, undefined, gateway.origin)
  await refreshModelQuotaFromServer(store, 'whole', gateway.origin)
  await refreshModelQuotaFromServer(store, 'other', gateway.origin)
  // One day on, the stored expiry of 9 January has passed.
  vi.spyOn(Date, 'now').mockReturnValue((NOON + DAY) * 1000)
  const flags = { unlimited: false, exhausted: false, expired: false }
  expect(getAllModelQuotaStatuses(store, gateway.origin)).toEqual([
    {
      label: 'gpt-5',
      suffix: 'a',
      totalAllowed: 50,
      expiryDate: '2026-01-09',
      used: 50,
      unlimited: false,
      exhausted: true,
      expired: true,
    },
    { label: 'deepseek-flash', suffix: 'whole', totalAllowed: undefined, expiryDate: '', used: 3, ...flags },
  ])
  expect(store.getAppSetting('model_quota_used')).toBe('50')
  expect(gateway.quotaQueries).toHaveLength(2)
})

test('after a billed answer the count is read until the charge shows', async () => {
  const waits = skipWaits()
  const store = SystemConfigStore.getInstance()
  store.setAppSetting('model_quota_used_a', '500')
  // The first five reads bring the stored 500 or a failure, so polling goes on until 620 comes at
  // the sixth.
  const answers = [500, 500, 'error', 500, 500, 620].map((used) => (used === 'error' ? 503 : { used }))
  let later: object | number = 503
  await using gateway = await startHostedGateway(() => answers.shift() ?? later)
  const refresh = () => refreshModelQuotaAfterServerBilling(store, 'key-a', 6, gateway.origin)

  expect(await refresh()).toBe(620)
  expect(waits).toEqual([100, 100, 100, 100, 100])
  // With the list used up, all six attempts get the 503: there is no count to return, and the
  // stored 620 stays.
  expect(await refresh()).toBeUndefined()
  expect(store.getAppSetting('model_quota_used_a')).toBe('620')

  // The answer was given: no failure here may reach its reader.
  later = { used: 700 }
  store.getDb().exec('DROP TABLE workspace_settings')
  expect(await refresh()).toBe(700)
})
