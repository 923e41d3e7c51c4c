/*
 * Runs the system command tool against a real gateway with a scripted model server. The first test
 * lets the model call the tool in the middle of an answer, because clearing has to end that same
 * answer. The second calls the tool directly and compares the exact texts, so no model answers are
 * scripted for it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startGateway } from '#test/support/gateway.ts'

provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
})

test('new empties the conversation, and the answer in which it was called saves nothing', async () => {
  // Capitals show that the command name is matched without regard to case.
  const newCall = { toolCall: 'system_command', arguments: { command: 'NEW' } }
  // Each inner list is one model answer, handed out in order, one per request.
  await using host = await startGateway([['好'], ['马上清空', newCall], ['清空了'], ['你好']])
  const { gateway, server } = host
  const getSaved = async () =>
    (await gateway.getSessionManager().loadRecentMessages('default')).map(({ content }) => content)
  await gateway.handleSendMessage('一')
  await gateway.handleSendMessage('清空吧')
  expect(await getSaved()).toEqual([])
  expect(host.getEvents('command:clear-chat')).toEqual([{ sessionId: 'default' }])
  // The result of the tool call is never sent back to the model, otherwise there would be a third
  // request here.
  expect(server.requests).toHaveLength(2)

  await gateway.handleSendMessage('二')
  // The cleared answer must be gone from the context in memory too, not just from the saved
  // messages.
  expect(JSON.stringify(server.requests.at(-1)?.body)).not.toContain('马上清空')
  expect((await getSaved())[0]).toBe('二')
})

test('review shows the rounds that were asked for, long messages cut short', async () => {
  await using host = await startGateway([])
  const sessions = host.gateway.getSessionManager()
  const execute = async (command: string) => {
    const answer = await host.gateway.executeDirectTool('default', 'system_command', { command })
    const { result } = answer as { result: { content: { text: string }[]; isError?: boolean } }
    return { text: result.content[0]?.text, isError: result.isError === true }
  }
  expect(await execute('review')).toEqual({ text: '💭 当前会话没有历史记录。', isError: false })
  for (const question of ['问一', '问二', `问三${'字'.repeat(1000)}`]) {
    await sessions.saveUserMessage('default', question)
    await sessions.saveAssistantMessage('default', '答')
  }
  const { text } = await execute('review 2')
  // Two rounds make four messages. The last question keeps 800 characters: the two of its
  // beginning and 798 of the filling.
  expect(text).toBe(
    `📚 历史消息（最近 2 轮，共 4 条）：

---
**👤 用户**:
问二

---
**🤖 AI**:
答

---
**👤 用户**:
问三${'字'.repeat(798)}... (已省略)

---
**🤖 AI**:
答


⚙️ **请总结以上历史消息，回顾之前做了什么、有哪些重要信息。**`,
  )
  // 150 is lowered to 100, while the message count stays what was really found: three rounds of
  // two.
  expect((await execute('review 150')).text).toContain('最近 100 轮，共 6 条')

  // The refusal puts a slash before whatever was typed, so a command that brings its own is shown
  // with two.
  const failures: [command: string, text: string][] = [
    ['/new', '❌ 无效的指令格式: //new'],
    ['review 1 2', '❌ 无效的指令格式: /review 1 2'],
    ['review 0', '❌ 无效的轮数参数: 0，请输入 1-100 之间的数字'],
    ['review -3', '❌ 无效的轮数参数: -3，请输入 1-100 之间的数字'],
    ['review 5x', '❌ 无效的轮数参数: 5x，请输入 1-100 之间的数字'],
    ['reload-path', '❌ 未知指令: /reload-path'],
  ]
  for (const [command, reason] of failures) {
    const answer = await execute(command)
    expect(answer.isError).toBe(true)
    // An unknown command is followed by the list of available ones, so just the first line is
    // compared.
    expect(answer.text?.split('\n')[0]).toBe(reason)
  }
})
