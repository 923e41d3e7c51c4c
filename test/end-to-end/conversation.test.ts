/*
 * Runs whole conversations through the started program, from the window to a scripted model server
 * and back, and then starts the program again on the same home to see what was saved. The first
 * test talks to the bridge directly and compares events and stored messages. The second uses only
 * what a user sees and presses, including a stop in the middle of an answer.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createKorvaneHome } from '#test/support/korvane.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { KorvaneBridge } from '#types/bridge.ts'
import type { StreamEvent } from '#types/stream-event.ts'

declare const korvane: KorvaneBridge

/**
 * Returns an empty list on failure instead of throwing, so a poll around it simply tries again.
 */
const listTabs = (page: Page) =>
  page.evaluate(async () => {
    const answer = await korvane.getAllTabs()
    return answer.success ? answer.tabs.map(({ id, title }) => ({ id, title })) : []
  })

test('a message from the window is answered, saved and gives the agent its title, also after a restart', async () => {
  await using home = createKorvaneHome()
  // One server plays two parts: a request whose body holds 助手回答： gets the title, any other gets
  // the answer in two pieces.
  await using server = await startModelServer(({ body }) =>
    JSON.stringify(body).includes('助手回答：') ? ['天气问答'] : ['今天', '晴。'],
  )
  const model = { AI_API_KEY: 'abc-test-key', AI_BASE_URL: `${server.url}/v1`, AI_MODEL_ID: 'm' }

  const first = await home.start(model)
  const page = await first.page()
  const { tabId, events } = await page.evaluate(async () => {
    const created = await korvane.createTab()
    if (!created.success) throw new Error(created.error)
    const events: StreamEvent[] = []
    // The listener has to be there before the message is sent, or the first pieces of the answer
    // would be lost.
    korvane.onMessageStream((event) => events.push(event))
    await korvane.sendMessage('今天天气怎么样？', created.tab.id, '今天天气怎么样？', {
      userMessageId: 'question',
    })
    return { tabId: created.tab.id, events }
  })
  // Events with a role are left out here; the rest are the answer, whose pieces 今天 and 晴。 join to
  // 今天晴。
  const answer = events.filter(({ role }) => !role)
  expect(answer.map(({ content }) => content).join('')).toBe('今天晴。')
  expect(answer.at(-1)).toMatchObject({ done: true, roundN: 1, modelId: 'm', sessionId: tabId })
  expect(events).toContainEqual(
    expect.objectContaining({ messageId: 'question', metadataOnly: true, roundN: 1 }),
  )
  await expect.poll(() => listTabs(page)).toContainEqual({ id: tabId, title: '天气问答' })
  expect(await first.end('SIGTERM')).toBe(0)

  // No model settings are passed this time, since title and messages have to come from what the
  // first run saved.
  const second = await home.start()
  const restarted = await second.page()
  await expect.poll(() => listTabs(restarted)).toContainEqual({ id: tabId, title: '天气问答' })
  const opened = await restarted.evaluate((id) => korvane.switchTab(id), tabId)
  expect(opened).toMatchObject({
    messages: [
      { id: 'question', role: 'user', content: '今天天气怎么样？', roundN: 1 },
      { id: answer[0]!.messageId, role: 'assistant', content: '今天晴。', roundN: 1 },
    ],
  })
})

async function send(page: Page, text: string) {
  await page.getByRole('textbox').fill(text)
  await page.keyboard.press('Enter')
}

test('an agent answers with steps and a file, can be stopped, and remembers all of it after a restart', async () => {
  await using home = createKorvaneHome()
  const file = { path: `${home.folder}/notes.txt`, content: 'It is there.' }
  // Each inner list answers one request in turn: two tool calls and the closing text serve the
  // first question, and the fourth list serves the second.
  await using server = await startModelServer([
    ['I look. ', { toolCall: 'text_search', arguments: { patterns: ['nothing'], paths: ['.'] } }],
    [{ toolCall: 'write', arguments: file }],
    ['It is there.'],
    ['A very', { wait: new Promise(() => {}) }],
  ])
  const environment = { AI_API_KEY: 'sk-test', AI_BASE_URL: `${server.url}/v1`, AI_MODEL_ID: 'gpt-4o' }
  const first = await home.start(environment)
  let page = await first.page()
  // Looks up the page at each call, so it still works after page is replaced below.
  const stop = () => page.getByRole('button', { name: '停止' })

  await send(page, 'Where is it?')
  await page.getByText('It is there.').waitFor()
  await page.getByText('写入文件').waitFor()
  await page.getByRole('button', { name: 'notes.txt 已新建 +1 -0' }).waitFor()
  await stop().waitFor({ state: 'hidden' })

  await send(page, 'Tell me a story.')
  await page.getByText('A very').waitFor()
  // The page goes while the answer is still open. After another start on the same home, the first
  // process is asked for a page again, which must show the partial text and still be able to stop
  // it.
  await page.close()
  await (await home.start()).end()
  page = await first.page()
  await page.getByText('A very').waitFor()
  await stop().click()
  await stop().waitFor({ state: 'hidden' })
  expect(await first.end('SIGTERM')).toBe(0)

  const later = await (await home.start(environment)).page()
  for (const text of ['Where is it?', '已新建', 'It is there.', 'Tell me a story.', 'A very']) {
    await later.getByText(text).waitFor()
  }
  await send(later, '/new')
  await later.getByRole('button', { name: '确定' }).click()
  await later.getByText('A very').waitFor({ state: 'hidden' })
})
