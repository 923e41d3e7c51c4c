/*
 * Covers the two halves of an external call: how the executor keeps its tools, and which arguments
 * the boundary refuses. The first test replaces the tool loader by a mock and counts its calls, so
 * a needless or missing reload shows up as a wrong number. The table then calls the boundary
 * directly, without any tool.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createTool } from '#test/support/agent-tool.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import { assertExternalToolPaths } from './direct-tool-boundary.ts'
import { createSystemDirectToolExecutor } from './direct-tool-executor.ts'
import { ToolLoader } from './registry/tool-loader.ts'

provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

test('the tools are made once, and again when a tool is switched off', async () => {
  // The first load fails and later ones give the tool, whatever the order of these two set-up
  // lines suggests.
  const load = vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockRejectedValueOnce(new Error('坏'))
  const tool = createTool('read')
  load.mockResolvedValue([tool])
  const executor = createSystemDirectToolExecutor()
  // A failed load must not be kept, or the calls below would get the same error again.
  await expect(executor.getTools()).rejects.toThrow('坏')
  // What is left after taking out these two is what a summary may contain.
  const { execute: _, executionMode: __, ...summary } = tool
  // Both calls start before the tools are there and have to share one load. With the failed one
  // that makes two, and the run after it adds none.
  expect(await Promise.all([executor.getDirectToolSummaries(), executor.getTools()])).toEqual([
    [summary],
    [tool],
  ])
  await executor.executeDirectTool('read', {})
  expect(load).toHaveBeenCalledTimes(2)
  // The switched-off tools are part of what the cached list was made for, so this change alone
  // forces a third load.
  SystemConfigStore.getInstance().setToolDisabled('browser', true)
  await executor.getTools()
  expect(load).toHaveBeenCalledTimes(3)
  // The refusal comes through the executor itself, which shows that it asks the boundary before it
  // runs a tool.
  await expect(executor.executeDirectTool('read', { path: OUTSIDE_FILE })).rejects.toThrow('安全限制')
})

// The last column is a part of the expected error text, or undefined where the call has to pass.
// Names in capitals are there because database names are found in any case.
test.each<[tool: string, args: Record<string, unknown>, refusal: string | undefined]>([
  ['read', { path: 'a.txt' }, undefined],
  ['read', { path: OUTSIDE_FILE }, `请求路径: ${OUTSIDE_FILE}`],
  ['write', { path: 'a.txt', content: 'open SCHEDULED-TASKS.DB' }, '禁止写入包含系统数据库文件名的内容'],
  [
    'edit',
    { path: 'a.txt', edits: [{ newText: 'system-config.db-wal' }] },
    '禁止写入包含系统数据库文件名的内容',
  ],
  ['bash', { command: 'cat a.txt > /dev/null' }, undefined],
  ['bash', { command: `cat ${OUTSIDE_FILE}` }, `${OUTSIDE_FILE}\n解析路径: ${OUTSIDE_FILE}`],
  ['bash', { command: 'cat System-Config.db' }, '禁止访问敏感系统文件 system-config.db'],
  ['image_generation', { outputPath: '~/`id`.png' }, '媒体输出路径 不允许包含 shell 命令替换'],
  ['video_generation', { outputPath: OUTSIDE_FILE }, '请求路径'],
  ['browser', { action: 'open', screenshotPath: OUTSIDE_FILE }, undefined],
  ['browser', { action: 'screenshot', screenshotPath: OUTSIDE_FILE }, '请求路径'],
  ['whisper_audio_analysis', { filePath: ' HTTPS://example.com/a.mp3' }, undefined],
  ['media_analysis', { filePath: OUTSIDE_FILE }, '请求路径'],
])('a call of %s with %o from outside: %s', async (name, args, refusal) => {
  // The check is async, so a refusal arrives as a rejected promise and can be started before it is
  // known which outcome to expect.
  const check = assertExternalToolPaths(name, args)
  if (refusal === undefined) await check
  else await expect(check).rejects.toThrow(refusal)
})
