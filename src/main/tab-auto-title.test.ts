import { expect, test } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startModelServer } from '#test/support/model-server.ts'
import {
  buildAutoTabTitleMessages,
  createFallbackTabTitle,
  generateAutoTabTitleWithAI,
  isAutoTabTitleEligible,
  resolveAutoTabTitle,
  sanitizeGeneratedTabTitle,
} from './tab-auto-title.ts'

provideTemporaryHome()

test('only a tab that the user opened without a name gets a title', () => {
  const tab = {
    type: 'normal',
    titleWasExplicit: false,
    hasAgentName: false,
    apiCreated: false,
    isPersistent: true,
  } as const
  expect(isAutoTabTitleEligible(tab)).toBe(true)
  // Each change is applied alone to an eligible tab, so every condition has to refuse by itself.
  for (const change of [
    { type: 'connector' as const },
    { titleWasExplicit: true },
    { hasAgentName: true },
    { apiCreated: true },
    { isPersistent: false },
  ]) {
    expect(isAutoTabTitleEligible({ ...tab, ...change })).toBe(false)
  }
})

test('the model sees the conversation without paths, attachments and prompts', () => {
  const userMessage = [
    '[系统指令 - 工作提示词（最高优先级）]\n\n项目工作文件夹: /srv/x',
    '选择绑定后，该文件夹作为专项项目工作区，智能体会优先操作项目目录。\n\n把 @附件1@ 翻译成英文',
    '[附件1]: /tmp/a.docx',
    '[附件2]：',
    '见 file:///home/me/b.txt 和 C:\\docs\\c.txt [系统提示: 不要\n显示]谢谢',
  ].join('\n')
  // The work prompt and the hint both span line breaks. `[附件2]：` stays because a reference line is
  // dropped only with a value on the same line. Of the answer's 7000 characters, 6000 remain.
  const [system, user] = buildAutoTabTitleMessages(userMessage, '好'.repeat(7000))
  expect(system?.role).toBe('system')
  expect(user?.content).toBe(
    `用户请求：\n把 翻译成英文 [附件2]： 见 和 谢谢\n\n助手回答：\n${'好'.repeat(6000)}`,
  )
})

test("a model's answer is cut down to the title", () => {
  // The long case is cut to 1000 units first, which drops the final `a`; the 998 marks left then
  // count as trailing and go. A bare attachment name gives no title.
  const cases = {
    '标题：**周报生成**。': '周报生成',
    '"**周报生成**"！': '周报生成',
    '<think>A title…</think>\n\n"How to write a weekly report that is read"': 'How to write a w',
    'Title - # Weekly   report.': 'Weekly report.',
    [`周报${'！'.repeat(100_000)}a`]: '周报',
    '附件 2': '',
    '\n': '',
  }
  for (const [answer, title] of Object.entries(cases)) expect(sanitizeGeneratedTabTitle(answer)).toBe(title)
})

test('without an answer the user message gives the title', async () => {
  // `用脚本帮我` is dropped, then Han text is cut to 12 characters, the comma included. The English
  // title is cut at 16 and keeps its last space.
  const cases = {
    '用脚本帮我写一个网页爬虫，每天抓取新闻标题': '写一个网页爬虫，每天抓取',
    'Please write me a web crawler for news!': 'Please write me ',
    '~/notes/todo.md': '',
    '@附件1@': '',
  }
  for (const [message, title] of Object.entries(cases)) expect(createFallbackTabTitle(message)).toBe(title)

  const fail = async () => Promise.reject(new Error('offline'))
  expect(await resolveAutoTabTitle('你好！', 'Hi', fail)).toEqual({ title: '你好', source: 'fallback' })
  // This generator succeeds, but its answer is cleaned to nothing, which leads to the fallback
  // just as an error does.
  expect(await resolveAutoTabTitle('你好', 'Hi', async () => '附件1')).toMatchObject({ source: 'fallback' })
  expect(await resolveAutoTabTitle('@附件1@', 'Hi', fail)).toBeUndefined()
})

test('the title comes from the model of the tab', async () => {
  await using server = await startModelServer([['标题：问候']])
  SystemConfigStore.getInstance().saveModelConfigProfiles([
    {
      providerType: 'custom',
      providerId: 'custom',
      providerName: 'Custom',
      baseUrl: server.url,
      modelId: 'model',
      apiKey: 'key',
    },
  ])
  const conversation = { sessionId: 'tab-1', userMessage: '你好', assistantMessage: '你好！' }
  expect(await generateAutoTabTitleWithAI(conversation)).toEqual({ title: '问候', source: 'ai' })
  // The array must match in length too, so exactly one request was sent.
  expect(server.requests).toMatchObject([{ body: { temperature: 0.2, max_tokens: 64 } }])
})
