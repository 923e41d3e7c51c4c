/*
 * Checks the summary line by line, with a head of 8 and a tail of 6 characters unless a test
 * changes them.
 */
import { expect, test } from 'vitest'
import { buildStructuredSummary, type SummaryOptions } from './tool-result-summary.ts'

const options: SummaryOptions = { toolName: 'bash', isHistory: false, headChars: 8, tailChars: 6 }

function summaryLines(text: string, changes: Partial<SummaryOptions> = {}): string[] {
  return buildStructuredSummary(text, { ...options, ...changes }).split('\n')
}

test('a summary holds the trouble, the beginning and the end', () => {
  expect(summaryLines('\n开始\r\nsome errors\nError: x\n操作失败了\n好\n\nend \n')).toEqual([
    '[工具结果已结构化压缩]',
    '工具: bash',
    '阶段: 当前轮',
    '原始规模: 40 字符 / 约 20 tokens / 9 行',
    expect.stringMatching(/^压缩原则: /),
    expect.stringMatching(/^工具类型提示: 命令输出/),
    '',
    '【错误/关键线索】',
    '3: some errors',
    '4: Error: x',
    '5: 操作失败了',
    '6: 好',
    '',
    '【开头片段，前 8 字符内】',
    '开始\r',
    'som',
    '',
    '【结尾片段，后 6 字符内】',
    'end',
  ])
})

test('at most 20 lines of trouble are picked', () => {
  // Each match adds three lines, so the seventh brings 21 and the last is cut. Without head and
  // tail, nothing follows the picked lines.
  const lines = summaryLines('fine\nfine\nit failed\n'.repeat(30), { headChars: 0, tailChars: 0 })
  const picked = lines.slice(lines.indexOf('【错误/关键线索】') + 1)
  expect(picked).toHaveLength(20)
  expect(picked.slice(0, 4)).toEqual(['2: fine', '3: it failed', '4: fine', '5: fine'])
})

test('a tail that repeats the head is left out', () => {
  const lines = summaryLines('same', { isHistory: true })
  expect(lines).toContain('阶段: 历史轮')
  expect(lines.slice(-2)).toEqual(['【开头片段，前 8 字符内】', 'same'])
})

test.each([
  ['Read', { path: 'a' }, /^工具类型提示: 文件.*\n回读策略/],
  ['text_search', { query: 'path' }, /^工具类型提示: 搜索[^\n]*$/],
  ['knowledge_base', undefined, /^工具类型提示: 知识库[^\n]*$/],
  ['web_fetch', { options: { paths: [] } }, /^回读策略[^\n]*$/],
  ['write', { content: 'x'.repeat(400), path: 'a' }, /^$/],
])('the hints for %s', (toolName, toolArguments, hints) => {
  // The hints stand between the five fixed lines and the first blank one. For "write", the path
  // comes after the 400 characters that are searched.
  const lines = summaryLines('text', { toolName, toolArguments })
  expect(lines.slice(5, lines.indexOf('')).join('\n')).toMatch(hints)
})
