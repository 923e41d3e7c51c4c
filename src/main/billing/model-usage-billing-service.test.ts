/*
 * Settles answers against a store in a temporary home and reads the daily counters back from its
 * database. The runtime is a plain object with fixed numbers, so each expected row can be worked
 * out by hand. Only `Date` is faked: a test can outlast the lifetime of a settled key while
 * promises and timers run as usual.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startHostedGateway } from '#test/support/hosted-gateway.ts'
import { ModelUsageBillingService } from './model-usage-billing-service.ts'

provideTemporaryHome()
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => vi.useRealTimers())

function createRuntime({ baseUrl = 'https://api.example/v1', total = 950, turnCount = 2 } = {}) {
  return {
    getOriginalApiKey: () => 'key-a',
    getBaseUrl: () => baseUrl,
    getModelId: () => 'gpt-5',
    getTurnCount: () => turnCount,
    getAccumulatedInputTokens: () => 800,
    getAccumulatedApiInputTokens: () => 700,
    getAccumulatedApiOutputTokens: () => 250,
    getAccumulatedApiTotalTokens: () => total,
  }
}

const context = { sessionId: 'tab-1', sentAt: 5, startTime: 6, response: 'a'.repeat(600), reason: '错误中断' }

function readCounters() {
  return SystemConfigStore.getInstance()
    .getDb()
    .prepare('SELECT * FROM token_usage_daily ORDER BY model_id')
    .all()
    .map((row) => [row.model_id, row.input_tokens, row.output_tokens, row.request_count])
}

test('an answer counts once, by estimates and by reported tokens', async () => {
  const billing = new ModelUsageBillingService()
  // Both calls start before either is awaited. The first stores the key `tab-1:5` synchronously,
  // so the second finds it and gives undefined; its other model id makes no difference, as the key
  // leaves the model out.
  const settled = await Promise.all([
    billing.settleCompleted(createRuntime(), context),
    billing.settleInterruptedOnce({ ...createRuntime(), getModelId: () => 'changed meanwhile' }, context),
  ])
  expect(settled).toEqual([
    {
      tokenUsageRecorded: true,
      inputChars: 800,
      outputChars: 300,
      apiInput: 700,
      apiOutput: 250,
      turnCount: 2,
      modelId: 'gpt-5',
    },
    undefined,
  ])
  // Estimates stand under the plain model id, reported tokens under the `:tokens` suffix, so the
  // two are never added together.
  expect(readCounters()).toEqual([
    ['gpt-5', 800, 300, 2],
    ['gpt-5:tokens', 700, 250, 2],
  ])

  // One millisecond past the lifetime the key is forgotten, and the same answer settles again. Its
  // turn count of 0 is raised to 1.
  vi.advanceTimersByTime(30 * 60 * 1000 + 1)
  expect(await billing.settleCompleted(createRuntime({ turnCount: 0 }), context)).toMatchObject({
    turnCount: 1,
  })
})

test('the hosted gateway alone says what its answers cost', async () => {
  let used = 1234
  await using gateway = await startHostedGateway(() => ({ used: used++ }))
  const billing = new ModelUsageBillingService(gateway.origin)
  const baseUrl = `${gateway.origin}/gpt/v1`
  const settle = (sentAt: number, total: number) =>
    billing.settleCompleted(createRuntime({ baseUrl, total }), { ...context, sentAt })

  expect(await settle(1, 1234)).toMatchObject({ chargedTokens: 1234, inputChars: 0, outputChars: 0 })
  // With a total of 0 the quota is still refreshed, which moves the stored value on to 1235, but
  // no tokens are counted.
  expect(await settle(2, 0)).toMatchObject({ tokenUsageRecorded: false })
  // The billed total goes into the input column as one sum, with 0 as output.
  expect(readCounters()).toEqual([['gpt-5:tokens', 1234, 0, 2]])
  expect(SystemConfigStore.getInstance().getAppSetting('model_quota_used_a')).toBe('1235')
})

test('a gateway address without server billing counts like any other service', async () => {
  const billing = new ModelUsageBillingService('https://gate.example')
  const runtime = createRuntime({ baseUrl: 'https://gate.example/v1' })
  await billing.settleCompleted(runtime, context)
  expect(readCounters()).toHaveLength(2)
})
