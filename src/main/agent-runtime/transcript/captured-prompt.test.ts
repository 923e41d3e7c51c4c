/*
 * Saves a small request into a temporary home and compares the resulting Markdown with patterns,
 * since the time of writing varies. The first pattern covers the head up to the first tool call,
 * the second the end with its statistics, and the third the lines that a known context window
 * changes.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { answer, call, systemPrompt, toolResult, user } from '#test/support/transcript.ts'
import { type CapturedRequest, saveCapturedPrompt } from './captured-prompt.ts'

const home = provideTemporaryHome()
// Void keeps the spy from being returned: Vitest would take a returned function for a cleanup and
// call it.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

const request: CapturedRequest = {
  sessionId: 'tab-1',
  modelId: 'm',
  systemPrompt: '你是助手',
  tools: [],
  messages: [
    systemPrompt('你是助手'),
    user('你好\n\n[系统指令] 旧的说明'),
    answer('看看', call('a')),
    toolResult('a', '内容'),
  ],
  newMessage: '继续',
}

function capture(fields: Partial<CapturedRequest> = {}): string {
  saveCapturedPrompt({ ...request, ...fields })
  return readFileSync(path.join(home.folder, 'work', '.korvane', 'debug', 'captured-prompt.md'), 'utf8')
}

test('the file shows the request as the model gets it, with its statistics', () => {
  const store = SystemConfigStore.getInstance()
  // Must come before the first capture, which reads the file from this folder.
  store.saveWorkspaceDirs(['~/work'])
  const text = capture()
  // The notice behind the user's words is gone, and the system message has no place under
  // Messages.
  expect(text).toMatch(
    /^# Captured Prompt\n\n生成时间: \S+Z\nSession ID: tab-1\nModel: m\n\n## System Prompt\n\n```\n你是助手\n```\n\n## Tools\n\n```json\n\[\]\n```\n\n## Messages\n\n### user\n\n```\n你好\n```\n\n### assistant\n\n```\n看看\n```\n\n\*\*Tool Call:\*\*\n```json\n\{\n {2}"type": "toolCall"/,
  )
  // One question and one answer make one round; without a context window the list ends at N/A,
  // with no line for its usage.
  expect(text).toMatch(
    /## New User Message\n\n```\n继续\n```\n\n## Statistics\n\n- \*\*对话轮数\*\*: 1 轮\n[^#]*模型上下文窗口\*\*: N\/A\n\n$/,
  )

  const tool = { name: 'read', label: '读取', description: '', parameters: {}, execute: vi.fn() }
  expect(capture({ contextWindow: 128_000, tools: [tool] })).toMatch(
    /- \*\*模型上下文窗口\*\*: 128,000\n- \*\*上下文使用率\*\*: 0\.\d\d%\n/,
  )
})
