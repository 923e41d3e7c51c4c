/*
 * Runs the chat tool against a local model server and looks at both ends: the results and updates
 * it gives, and the requests that reach the server. The tests cover splitting a long content,
 * failures before any request, and the choice of the model. The configurations come from
 * `createConfig`, and the stored ones live in a temporary home.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ToolResult } from '#main/agent-loop/contract.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { ModelConfig } from '#types/config.ts'
import { createChatTool } from './chat-tool.ts'

provideTemporaryHome()
// The tool logs its failures, which the second test brings about on purpose.
beforeEach(() => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
})

const createConfig = (baseUrl: string, changes: Partial<ModelConfig> = {}): ModelConfig => ({
  providerType: 'custom',
  providerId: 'custom',
  providerName: 'Custom',
  modelId: 'current',
  apiType: 'openai-completions',
  apiKey: 'abc-test-key',
  baseUrl,
  ...changes,
})

/** Of an agent that doesn't use the stored model. */
function createTool(config: ModelConfig) {
  // The stored profile differs in model and key, so a request that names `current` proves that the
  // getter's configuration won.
  const store = SystemConfigStore.getInstance()
  store.saveModelConfigProfiles([{ ...config, modelId: 'stored', apiKey: 'abc-other-key' }])
  return createChatTool(store, 'default', () => config)
}

test('a long content goes to the current model part by part, and the answers are joined', async () => {
  await using server = await startModelServer([['一'], ['二']])
  const tool = createTool(createConfig(`${server.url}/v1`))
  const updates: ToolResult[] = []
  // Without a context window a chunk holds 25,600 characters, so 30,000 make two.
  const content = 'x'.repeat(30_000)
  const params = { prompt: '翻译', content, systemPrompt: '你是译者' }
  const result = await tool.execute('call', params, undefined, (update) => updates.push(update))

  expect(result).toEqual({
    content: [{ type: 'text', text: '一\n\n二' }],
    details: { success: true, chunks: 2, totalLength: 4, streaming: false },
  })
  // Each update carries all the text so far: first 1 character, then 4, as the blank line between
  // the answers counts for 2.
  expect(updates.map(({ details }) => details)).toEqual([
    { success: true, chunks: 2, currentChunk: 1, totalLength: 1, streaming: true },
    { success: true, chunks: 2, currentChunk: 2, totalLength: 4, streaming: true },
  ])
  const part = (number: number) => `[这是第 ${number}/2 部分，请处理这部分内容，保持格式和风格一致]`
  // The second chunk starts at 25,400, so the two share 200 characters.
  expect(server.requests.map(({ body }) => body)).toMatchObject([
    {
      model: 'current',
      messages: [
        { role: 'system', content: '你是译者' },
        { role: 'user', content: `翻译\n\n${part(1)}\n\n${content.slice(0, 25_600)}` },
      ],
    },
    { messages: [{}, { role: 'user', content: `翻译\n\n${part(2)}\n\n${content.slice(25_400)}` }] },
  ])
})

test('what stands in the way is answered, and no model is called', async () => {
  // This one answer must be left over for the successful call at the end.
  await using server = await startModelServer([['好']])
  const config = createConfig(`${server.url}/v1`)
  const incomplete = '当前 Agent 模型配置不完整，请检查模型 ID、API Key 和 API 地址'
  const cases: [config: ModelConfig, prompt: string, signal: AbortSignal | undefined, reason: string][] = [
    [config, ' ', undefined, '缺少参数: prompt'],
    [{ ...config, apiKey: '' }, '问', undefined, incomplete],
    [
      { ...config, apiType: 'other' as ModelConfig['apiType'] },
      '问',
      undefined,
      '当前 Agent 模型 API 类型不受 chat 工具支持: other',
    ],
    [config, '问', AbortSignal.abort(), 'Chat 操作被取消'],
  ]
  for (const [config, prompt, signal, reason] of cases) {
    expect(await createTool(config).execute('call', { prompt }, signal)).toEqual({
      content: [{ type: 'text', text: `❌ Chat 失败: ${reason}` }],
      details: { success: false, error: reason },
    })
  }
  // Checked before the call below, which does reach the server.
  expect(server.requests).toEqual([])
  // The same configuration works once nothing is in the way. Without content, the question is the
  // bare prompt with no note about parts.
  expect((await createTool(config).execute('call', { prompt: '问' })).details?.success).toBe(true)
  expect(server.requests[0]?.body).toMatchObject({ messages: [{ role: 'user', content: '问' }] })
})

test('outside an agent, the model is the one chosen for the tab', async () => {
  await using server = await startModelServer([['好'], ['好']])
  const store = SystemConfigStore.getInstance()
  const profile = (id: string) => ({ ...createConfig(`${server.url}/v1`, { modelId: id }), id })
  store.saveModelConfigProfiles([profile('first'), profile('second')])
  store.saveTabConfig(createTabConfig('tab-1', { selectedModelConfigId: 'second' }))
  // An empty id belongs to no tab and falls back to the general configuration, here the first
  // profile.
  for (const tabId of ['tab-1', '']) await createChatTool(store, tabId).execute('call', { prompt: '问' })
  expect(server.requests.map(({ body }) => (body as { model: string }).model)).toEqual(['second', 'first'])
})
