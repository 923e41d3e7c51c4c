/*
 * Checks the wording of a tool call against a table of name, arguments and expected text,
 * including the fallbacks for missing arguments and for tools without a wording of their own.
 */
import { expect, test } from 'vitest'
import { generateStepDescription } from './step-description.ts'

// The two bash rows sit on either side of the limit: 50 characters stay whole, 60 are cut.
test.each([
  ['read', { path: 'a.txt' }, '读取文件: a.txt'],
  ['edit', {}, '编辑文件: 未知文件'],
  ['bash', { command: 'x'.repeat(50) }, `执行命令: ${'x'.repeat(50)}`],
  ['bash', { cmd: 'x'.repeat(60) }, `执行命令: ${'x'.repeat(50)}...`],
  ['browser', { action: 'open', url: 'https://a.example/b/' }, '打开网页: a.example/b'],
  ['browser', { action: 'act', request: { kind: 'click', selector: '@e1' } }, '点击元素'],
  ['browser', { action: 'act' }, '执行页面操作'],
  ['browser', { action: 'wait', timeoutMs: 2500 }, '等待 2 秒'],
  ['browser', { action: 'saveScreenshot', path: 'shots/' }, '保存截图: 截图'],
  ['browser', undefined, '执行工具: browser'],
  ['web_fetch', { url: 'x' }, '执行工具: web_fetch'],
])('%s %j: %s', (toolName, args, description) => {
  expect(generateStepDescription(toolName, args)).toBe(description)
})
