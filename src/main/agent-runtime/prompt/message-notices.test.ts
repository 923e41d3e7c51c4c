/*
 * Checks the hint that goes in front of a user's message and the notice that goes behind it. The
 * first test builds the hint twice, before and after the store and the gateway are filled; the
 * second appends notices and strips them again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Gateway } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { removeAppendedNotices } from '#shared/utils/appended-notices.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { appendNoToolCallNotice, buildSystemHint } from './message-notices.ts'

provideTemporaryHome()
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => {
  vi.restoreAllMocks()
  setGlobalGatewayInstance(undefined)
})

test('the hint names the language, the model, the agent, the video tool and the time', () => {
  // With nothing set, `Runtime` follows the instruction directly. `[^,]+` can't cross a comma, so
  // an extra clause for language, agent or video tool would break the match.
  expect(buildSystemHint('tab-1', 'm')).toMatch(
    /^\[系统提示: 仔细阅读[^\n]*返回真实结果,Runtime: model=m \| session=tab-1 \| os=[^,]+,时区: [^,]+,当前时间: [^,]+\]$/,
  )

  const store = SystemConfigStore.getInstance()
  store.setAppSetting('language', 'en')
  store.saveVideoToolConfigProfiles([
    { provider: 'korvane-grok', model: 'grok-video', apiUrl: 'https://video.example', apiKey: '' },
  ])
  const tabs = [{ id: 'tab-1', title: '小助手' }]
  setGlobalGatewayInstance({ getAllTabs: () => tabs } as Partial<Gateway> as Gateway)
  expect(buildSystemHint('tab-1', 'm')).toMatch(
    /返回真实结果,所有回复必须使用英文\(English\),[^,]+,Runtime: [^,]+,当前智能体名称: 小助手,视频工具: Grok\([^)]+\),时区: /,
  )
})

test('the notice is added once, and appended notices come off again', () => {
  const sent = appendNoToolCallNotice('你好')
  expect(sent).toBe('你好\n\n[系统提示: 注意，你没有真实调用工具，禁止假装调用直接输出幻觉结果]')
  expect(appendNoToolCallNotice(sent)).toBe(sent)

  expect(removeAppendedNotices(sent)).toBe('你好')
  // Two notices in a row both come off.
  expect(removeAppendedNotices(appendNoToolCallNotice('你好\n\n[系统提示: 来自群聊]'))).toBe('你好')
  expect(removeAppendedNotices('你好\n\n[系统指令] 旧的说明')).toBe('你好')
  // A question mark follows the bracket here, so it belongs to the user's sentence and must
  // survive.
  expect(removeAppendedNotices('什么是\n\n[系统提示: …]?')).toBe('什么是\n\n[系统提示: …]?')
})
