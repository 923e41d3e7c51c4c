/*
 * Starts the app against a scripted model server and talks to its agent API in three ways: with
 * the OpenAI client, through the demo page in a separate browser, and with a stream that is still
 * open when the host ends. The first two answers must also show up in the app's own window.
 */
import OpenAI from 'openai'
import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { findBrowser } from '#main/shell/window/find-browser.ts'
import { createKorvaneHome } from '#test/support/korvane.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { KorvaneBridge } from '#types/bridge.ts'

declare const korvane: KorvaneBridge

test('other programs and the demo page talk to agents that the window shows', async () => {
  await using home = createKorvaneHome()
  // One inner list is one answer, and they are used up in order, so the requests below must keep
  // their order too. The long wait holds the third answer open.
  await using server = await startModelServer([
    ['Hello ', 'program'],
    ['Hello page'],
    ['On and ', { wait: 60_000 }],
  ])
  const environment = { AI_API_KEY: 'sk-test', AI_BASE_URL: `${server.url}/v1`, AI_MODEL_ID: 'gpt-4o' }
  const host = await home.start(environment)
  const page = await host.page()
  const answer = await page.evaluate(() => korvane.agentApiGetInfo())
  // Takes the info whether or not the answer wraps it in `data`.
  const { baseUrl, demoUrl, token } = Object(Object(answer).data ?? answer).info
  // Without retries a failed request is reported at once and doesn't use up a later answer.
  const client = new OpenAI({ baseURL: `${baseUrl}/v1`, apiKey: token, maxRetries: 0 })
  const messages = [{ role: 'user' as const, content: 'Hi' }]
  const target = { korvane: { agentName: 'Programmed' } }
  // Spreading `target` lets the extra field past the type check of the client's parameters.
  const completion = await client.chat.completions.create({ model: 'auto', messages, ...target })
  expect(completion.choices[0]?.message.content).toBe('Hello program')
  await page.getByRole('treeitem').filter({ hasText: 'Programmed' }).click()
  await page.getByText('Hello program').waitFor()

  const browser = await chromium.launch({ executablePath: findBrowser() })
  const demo = await browser.newPage()
  await demo.goto(demoUrl)
  await demo.locator('#apiKey').fill(token)
  await demo.locator('#agentName').fill('Programmed')
  await demo.locator('#sendNativeStream').click()
  await demo.locator('#conversation').getByText('Hello page').waitFor()
  await page.getByText('Hello page').waitFor()
  await browser.close()

  const stream = await client.chat.completions.create({ model: 'auto', messages, stream: true })
  const pieces: string[] = []
  const read = async () => {
    for await (const { choices } of stream) pieces.push(choices[0]?.delta.content ?? '')
  }
  // The expectation is attached before the host ends; otherwise the rejection could come while
  // nobody handles it.
  const ended = expect(read()).rejects.toThrow('Korvane 流服务已关闭')
  // Only when the first piece has arrived is the stream known to be running.
  await expect.poll(() => pieces.join('')).toBe('On and ')
  expect(await host.end('SIGTERM')).toBe(0)
  await ended
})
