/*
 * Checks which rounds the read_agent_context tool returns, how it words them and how it refuses
 * unknown parameters. startWithRounds saves messages under a faked clock, and its read returns the
 * text, the details and the round numbers found in that text. The time bounds in the tests are
 * computed from START and MINUTE, just as the saved rounds are, so both must change together.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ToolResult } from '#main/agent-loop/contract.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startGateway } from '#test/support/gateway.ts'

provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const START = Date.parse('2025-01-05T00:00:00+08:00')
const MINUTE = 60_000

/** Seven answered rounds, one a minute, in a tab of its own. */
async function startWithRounds() {
  const host = await startGateway([])
  const { id } = await host.gateway.createTab({ title: '甲 乙' })
  const sessions = host.gateway.getSessionManager()
  // Faking Date alone leaves the real timers running for whatever the gateway waits on.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (let round = 1; round <= 7; round++) {
    vi.setSystemTime(START + round * MINUTE)
    await sessions.saveUserMessage(id, `问${round}`)
    await sessions.saveAssistantMessage(id, `答${round}`)
  }
  // Has no answer, so it must not show up as an eighth round.
  await sessions.saveUserMessage(id, '还没有回答')
  const read = async (args: object, tabId = id) => {
    const answer = await host.gateway.executeDirectTool(tabId, 'read_agent_context', args)
    const { content, details } = (answer as { result: ToolResult }).result
    const text = content.map((part) => (part.type === 'text' ? part.text : '')).join('')
    // Looks at the questions alone, so a round is listed once: 问7 gives 7, while 答7 doesn't match.
    return { text, details, rounds: [...text.matchAll(/问(\d)/g)].map(([, round]) => Number(round)) }
  }
  return { read, [Symbol.asyncDispose]: () => host[Symbol.asyncDispose]() }
}

test("an agent reads its own or another agent's newest answered rounds", async () => {
  await using host = await startWithRounds()
  // 0 is raised to 1, which leaves round 7, saved seven minutes after START.
  const { text } = await host.read({ maxRounds: 0 })
  expect(text).toBe(
    '📖 智能体"当前智能体" 历史对话（1 轮 / 2 条消息）：\n\n' +
      '[2025/1/5 00:07:00] [第7轮] 👤 用户:\n问7\n\n---\n\n[2025/1/5 00:07:00] [第7轮] 🤖 助手:\n答7',
  )
  expect((await host.read({})).rounds).toEqual([6, 7])
  // 500 is lowered to 100, and 甲乙 finds the tab titled "甲 乙" despite the missing space.
  expect((await host.read({ maxRounds: 500, targetAgentName: '甲乙' }, 'default')).details).toMatchObject({
    maxRounds: 100,
    totalRounds: 7,
    targetAgentName: '甲乙',
  })
  expect((await host.read({}, 'default')).text).toBe('智能体"当前智能体" 暂无对话记录。')
})

test('a time window comes before the number of rounds', async () => {
  await using host = await startWithRounds()
  const first = START + 3 * MINUTE
  const last = START + 5 * MINUTE
  // Milliseconds, seconds as text and ISO text all work as bounds, and both ends belong to the
  // window: 3 to 5 gives 3, 4 and 5. 昨天 3 and 0 count as no bound, so the newest two rounds come
  // back.
  const cases: [args: object, rounds: number[]][] = [
    [{ endTime: last }, [4, 5]],
    [{ endTime: String(last / 1000) }, [4, 5]],
    [{ startTime: new Date(first).toISOString(), endTime: last, maxRounds: 9 }, [3, 4, 5]],
    [{ startTime: '昨天 3', endTime: 0 }, [6, 7]],
    [{ endTime: START }, []],
  ]
  for (const [args, rounds] of cases) {
    expect((await host.read(args)).rounds, JSON.stringify(args)).toEqual(rounds)
  }
  // Day and hour stay open, because the bound is printed in the host's time zone.
  expect((await host.read({ endTime: START })).text).toMatch(
    /^智能体"当前智能体" 暂无对话记录（时间范围：不限 ~ 2025\/1\/\d \d\d:00:00）。$/,
  )
})

test('a misspelt parameter is refused, whichever way the call comes', async () => {
  const call = { toolCall: 'read_agent_context', arguments: { rounds: 3, tabName: '甲' } }
  await using host = await startGateway([[call], ['好']])
  await host.gateway.handleSendMessage('读一下')
  // Stops short of the hint that follows, whose quotes would be escaped in the JSON.
  expect(JSON.stringify(host.server.requests.at(-1)?.body)).toContain(
    '❌ 读取智能体历史失败: 未知参数: rounds, tabName。允许的参数: targetAgentName, maxRounds, startTime, endTime。',
  )
})
