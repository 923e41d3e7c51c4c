/*
 * Starts the program twice on one home folder to check that a one-time task missed in between is
 * made up for. The first start creates the task through the page and is killed before the task is
 * due. The model server outlives both starts, so its request list shows how often the task's text
 * was sent.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createKorvaneHome } from '#test/support/korvane.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { KorvaneBridge } from '#types/bridge.ts'

declare const korvane: KorvaneBridge

test('a task that came due while the host was gone runs once, at the next start', async () => {
  await using home = createKorvaneHome()
  await using server = await startModelServer(() => ['写好了'])
  const model = { AI_API_KEY: 'abc-test-key', AI_BASE_URL: `${server.url}/v1`, AI_MODEL_ID: 'm' }

  const first = await home.start(model)
  const page = await first.page()
  const created = await page.evaluate(() => {
    const schedule = { type: 'once', executeAt: Date.now() + 1500 }
    return korvane.scheduledTask({ action: 'create', name: '日报', description: '写日报', schedule })
  })
  expect(created).toMatchObject({ success: true, message: '任务 "日报" 创建成功（当前 1/10）' })
  await first.end('SIGKILL')
  // Counted from after the kill, so the due time, 1500 ms after creation, has passed before the
  // second start.
  await delay(1500)

  const second = await home.start(model)
  const restarted = await second.page()
  const readTask = () =>
    restarted.evaluate(async () => {
      const { tasks } = await korvane.scheduledTask({ action: 'list' })
      const [task] = tasks as { enabled: boolean; runCount: number }[]
      return { enabled: task?.enabled, runCount: task?.runCount }
    })
  await expect.poll(readTask).toEqual({ enabled: false, runCount: 1 })
  // The poll ends at the first run, so a second one gets two seconds to show up before the
  // requests are counted.
  await delay(2000)
  const prompts = server.requests.filter(({ body }) => JSON.stringify(body).includes('写日报'))
  expect(prompts).toHaveLength(1)
})
