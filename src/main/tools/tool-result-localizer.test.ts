/*
 * Sends Chinese tool results and errors through the localizer and compares what comes out with the
 * English setting. Many samples carry text that is itself a translatable phrase, such as a file's
 * line or a task's name, to show that only the tool's own words change. Results, JSON reports and
 * thrown errors are covered in turn.
 */
import { expect, test } from 'vitest'
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { createTool } from '#test/support/agent-tool.ts'
import { localizeToolResult } from './tool-result-localizer.ts'

const localize = (name: string, execute: AgentTool['execute'], language = 'en') =>
  localizeToolResult(createTool(name, execute), () => language).execute('1', {})

const answer = (text: string, details?: ToolResult['details']): ToolResult => ({
  content: [{ type: 'text', text }],
  details,
})
/**
 * Marks a failure through the details alone, without `isError`.
 */
const FAILED = { success: false }

// The two `browser` rows with 文件不存在 show the difference a failure makes: after a failed operation
// the phrase is translated, after a successful click it is an element's text and stays.
test.each<[tool: string, details: ToolResult['details'], chinese: string, english: string]>([
  ['bash', {}, '✅ 命令执行成功（无输出）\n', '✅ Command completed successfully (no output)'],
  ['browser', FAILED, '❌ 操作失败: 文件不存在', '❌ Operation failed: File not found'],
  ['browser', {}, '✅ 已点击元素: 文件不存在', '✅ Clicked element: 文件不存在'],
  ['web_fetch', {}, '✅ 网页内容获取成功\n\n未知错误', '✅ Web content fetched successfully\n\n未知错误'],
  [
    'text_search',
    {},
    '**Text Search 结果**：找到 2 个匹配 (已截断到前 2 条)\n模式：`模式：`\n\n### a.txt  (2 处)\n\n```\n1: 甲  (2 处)\n```',
    '**Text Search Results**: found 2 match(es) (truncated to the first 2)\nPatterns: `模式：`\n\n### a.txt  (2 match(es))\n\n```\n1: 甲  (2 处)\n```',
  ],
  [
    'api_get_agents',
    {},
    '📋 当前所有智能体（共 1 个）：\n\n- 标题：定时任务\n  类型：定时任务',
    '📋 All Agents (1 total):\n\n- Title: 定时任务\n  Type: Scheduled task',
  ],
  [
    'read_agent_context',
    {},
    '📖 智能体"甲" 历史对话（1 轮 / 2 条消息，时间范围：不限 ~ 不限）：\n\n[2024/1/2 10:00:00] [第3轮] 👤 用户:\n第 [第3轮]\n\n---\n\n[x] 🤖 助手:\n好',
    '📖 Agent "甲" conversation history (1 rounds / 2 messages，时间范围：不限 ~ 不限):\n\n[2024/1/2 10:00:00] [Round 3] 👤 User:\n第 [第3轮]\n\n---\n\n[x] 🤖 Assistant:\n好',
  ],
  [
    'read',
    { totalMatches: 1 },
    '**Read Pattern 结果**：`模式` 在 /a\n- 匹配 1 处（共 1 个片段）  文件 9 行\n\n```  片段 1/1  L1-L1\n1: 文件不存在  ← match\n```',
    '**Read Pattern Results**: `模式` 在 /a\n- 1 match(es) (1 snippet(s)); 9 lines\n\n```  Snippet 1/1  L1-L1\n1: 文件不存在  ← match\n```',
  ],
])(
  'the lines that %s %o made become English, what they carry stays',
  async (name, details, chinese, english) => {
    const result = answer(chinese, details)
    expect(await localize(name, async () => result)).toEqual(answer(english, details))
    // For another language the very same object comes back, not a copy.
    expect(await localize(name, async () => result, 'zh')).toBe(result)
  },
)

// The `read` rows have no `totalMatches`, so they count as plain file text. For `bash` only the
// notice of an empty output is translated. The `browser` row isn't a failure, and without one only
// prefixes that begin with ✅ are replaced.
test.each([
  ['read', '**Read Pattern 结果**：`a`'],
  ['read', '{"error":"文件不存在"}'],
  ['bash', '{"error":"文件不存在"}'],
  ['bash', '✅ Python 已安装'],
  ['browser', '错误: 未知错误'],
])('the text of files and pages and the output of commands stay as they are: %s %s', async (name, text) => {
  expect(await localize(name, async () => answer(text))).toEqual(answer(text))
})

test('a report in JSON keeps its data', async () => {
  // `message` and `error` are translated at any depth. The same words under `name` or as a bare
  // list item are data and stay, as does the quoted task name inside the message.
  const record = {
    message: '任务 "文件不存在" 已删除',
    tasks: [{ error: '请求超时', name: '请求超时' }, '请求超时'],
  }
  const { content } = await localize('scheduled_task', async () => answer(JSON.stringify(record)))
  const english = {
    message: 'Task "文件不存在" deleted',
    tasks: [{ error: 'Request timed out', name: '请求超时' }, '请求超时'],
  }
  // The record is written anew with an indent of two, whatever its spacing was before.
  expect(content).toEqual(answer(JSON.stringify(english, null, 2)).content)
})

test('a failure is thrown on as the same error', async () => {
  // The identity matters as well as the name: callers tell a cancellation by it, so the message is
  // replaced on the error itself.
  const cancellation = new DOMException('操作被取消', 'AbortError')
  await expect(localize('browser', () => Promise.reject(cancellation))).rejects.toBe(cancellation)
  expect(cancellation).toMatchObject({ name: 'AbortError', message: 'Operation canceled' })
  // A thrown value that isn't an `Error` can't keep its identity; it becomes a new `Error` with
  // the translated text.
  await expect(localize('browser', () => Promise.reject('图片文件不存在: /a'))).rejects.toThrow(
    'Image file not found: /a',
  )
  // An error of `bash` may hold a command's output, so its message isn't touched.
  await expect(localize('bash', () => Promise.reject(new Error('cat: 文件不存在')))).rejects.toThrow(
    'cat: 文件不存在',
  )
})
