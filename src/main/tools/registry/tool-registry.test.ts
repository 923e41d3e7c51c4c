import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptySlots } from '#main/base/slot.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { plugin } from './example-tool.ts'
import { loadToolConfigs } from './tool-config-files.ts'
import { getToolRegistry, ToolRegistry } from './tool-registry.ts'

const home = provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
  emptySlots()
})

const options = { workspaceDir: '/work', sessionId: 'tab-1' }

function writeFiles(files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    const file = path.join(home.folder, name)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, text)
  }
}

const writePlugin = (id: string, exported: string) => `
  const plugin = { metadata: { id: '${id}', name: '甲' }, create: ({ config }) => ({ name: '${id}', config }) }
  ${exported}`

test('a folder of plugins loads as the settings tell, whatever else lies there', async () => {
  writeFiles({
    'a.mjs': writePlugin('a', 'export default plugin'),
    'b.mjs': writePlugin('b', 'export { plugin as toolPlugin }'),
    'c.mjs': writePlugin('c', 'export { plugin }'),
    'broken.mjs': 'throw new Error("坏")',
    'nothing.mjs': 'export const value = 1',
    'd.test.mjs': 'throw new Error()',
    'd.d.ts': 'syntax error',
    'd.md': '',
    'd.mjs/e.mjs': 'throw new Error()',
  })
  const registry = new ToolRegistry()
  registry.setToolConfig('a', { enabled: true, config: 7 })
  registry.setToolConfig('b', {})
  const results = await registry.loadFromDirectory(home.folder, options)
  const statuses = results.map((result) => [result.plugin.metadata.id, result.status, result.error])
  expect(statuses.toSorted()).toEqual([
    ['a', 'loaded', undefined],
    ['b', 'disabled', undefined],
    ['broken.mjs', 'error', '坏'],
    ['c', 'loaded', undefined],
  ])
  expect(registry.getAllTools()).toMatchObject([{ name: 'a', config: 7 }, { name: 'c' }])
  expect(registry.getToolList().map(({ id, enabled }) => [id, enabled])).toEqual([
    ['a', true],
    ['b', true],
    ['c', true],
  ])
  expect(await registry.loadFromDirectory('/missing', options)).toEqual([])

  registry.register({ ...plugin, cleanup: () => Promise.reject(new Error('坏')) })
  await registry.cleanup()
  expect([registry.getAllTools(), registry.getPlugin('a'), registry.getTools('a')]).toEqual([
    [],
    undefined,
    undefined,
  ])
  expect(registry.getToolConfig('a')).toEqual({ enabled: true, config: 7 })
})

test("the workspace's file wins over the user's; a broken one is passed over", async () => {
  writeFiles({
    '.korvane/tools-config.json': '{ "a": { "enabled": true }, "b": { "enabled": true } }',
    'work/.korvane/tools-config.json': '{ "b": { "enabled": false } }',
    'other/.korvane/tools-config.json': '{',
  })
  for (const folder of ['other', 'work']) await loadToolConfigs(path.join(home.folder, folder))
  const registry = getToolRegistry()
  expect([registry.getToolConfig('a'), registry.getToolConfig('b')]).toEqual([
    { enabled: true },
    { enabled: false },
  ])
})

test.each([
  [{ action: 'calculate', expression: '2*(3+4)' }, '计算结果: 2*(3+4) = 14'],
  [{ action: 'calculate', expression: '-8 / -.5 - 1.5' }, '计算结果: -8 / -.5 - 1.5 = 14.5'],
  [{ action: 'calculate', expression: 'process' }, '❌ 执行失败: 计算失败: 不支持的内容: p'],
  [{ action: 'calculate', expression: '2 3' }, '❌ 执行失败: 计算失败: 不支持的内容: 3'],
  [{ action: 'calculate', expression: '1/0' }, '❌ 执行失败: 计算失败: 结果不是有效的数字'],
  [{ action: 'greet' }, '❌ 执行失败: 缺少参数: name'],
])('the example tool answers %o with %s', async (params, text) => {
  const [tool] = [await plugin.create(options)].flat()
  expect(await tool!.execute('1', params)).toMatchObject({ content: [{ text }] })
})
