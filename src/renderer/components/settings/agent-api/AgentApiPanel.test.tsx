/*
 * Tests the agent API panel with a stubbed host, following the token through showing, hiding,
 * renewing and copying. The two helpers for token texts are tested directly with edge cases, since
 * they need no page.
 */
import { expect, it, test, vi } from 'vitest'
import { ConfirmProvider } from '#renderer/components/ConfirmDialog/ConfirmProvider.tsx'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { AgentApiInfo } from '#types/operations/agent-api.ts'
import { AgentApiPanel } from './AgentApiPanel.tsx'
import { buildSendExample, maskToken } from './token-texts.ts'

const info: AgentApiInfo = {
  running: true,
  host: '127.0.0.1',
  port: 16099,
  baseUrl: 'http://127.0.0.1:16099',
  readmeUrl: 'http://127.0.0.1:16099/v1/readme',
  demoUrl: 'http://127.0.0.1:16099/v1/demo',
  tokenFilePath: '/home/ada/agent-api.token',
  token: 'first-token-of-all',
  version: '',
}

it('shows and copies the token, and keeps a new one hidden', async () => {
  stubBridge({
    getAppSetting: async () => ({ success: true, value: null }),
    // Answers with a copy, so the shared info stays as it is for the other tests.
    agentApiGetInfo: async () => ({ success: true, info: { ...info } }),
    agentApiFetchReadme: async () => ({ success: false, error: 'HTTP 500' }),
    agentApiRefreshToken: async () => ({ success: true, token: 'second-token-of-all' }),
  })
  // Catches what would go to the clipboard, so the copied text can be checked.
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const page = await renderPage(
    <ShortcutProvider runtime="desktop" os="linux">
      <ConfirmProvider>
        <AgentApiPanel />
      </ConfirmProvider>
    </ShortcutProvider>,
  )
  // The readme fails on purpose; the token must still work below.
  expect(page.text()).toContain('错误：HTTP 500')
  expect(page.text()).not.toContain(info.token)
  await page.click('显示')
  expect(page.text()).toContain(info.token)
  await page.click('隐藏')

  await page.click('刷新 Token（会使旧 Token 失效）')
  await page.click('确定')
  // The old token was hidden before the refresh, and the new one must not appear by itself. That
  // it has arrived is shown only by the copied example below.
  expect(page.text()).not.toContain('second-token-of-all')
  await page.click('复制发送消息示例')
  expect(write).toHaveBeenCalledWith(expect.stringContaining('TOKEN="second-token-of-all"\ncurl -X POST'))
})

// Up to 12 characters everything is masked. At 13 the first and last four show, with eight dots
// between them although only five characters are hidden. At 64 there are 56 dots, as many as the
// characters they cover.
test.each([
  ['', ''],
  ['a'.repeat(12), '•'.repeat(12)],
  ['abcdefghijklm', 'abcd••••••••jklm'],
  ['ab'.repeat(32), `abab${'•'.repeat(56)}abab`],
])('%j is shown as %j', (token, masked) => {
  expect(maskToken(token)).toBe(masked)
})

it('tells how to get a token that the page does not have', () => {
  // Compares just what comes before the curl command. With an empty token the example has to read
  // it from the file.
  const getStart = (tokenFilePath: string, isDesktop: boolean) =>
    buildSendExample({ ...info, token: '', tokenFilePath }, isDesktop).split('\ncurl')[0]
  expect(getStart('/home/ada/t', true)).toBe('TOKEN=$(cat /home/ada/t)')
  // A path with a space must be quoted, or the shell would take it for two.
  expect(getStart('/Users/Ada L/t', true)).toBe('TOKEN=$(cat "/Users/Ada L/t")')
  expect(getStart('~/t', false)).toMatch(/^# .+ cat ~\/t\nTOKEN=</)
})
