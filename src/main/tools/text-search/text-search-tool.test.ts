/*
 * Runs the whole tool on real files in a temporary folder, from the arguments to the formatted
 * answer. The main test repeats the same expectations for each engine, so that they stay
 * interchangeable. The others cover the layout of the answer, failures, cancelling and the repair
 * of arguments. A shared helper calls the tool and reduces its answer to the marked lines.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readProgramOutput } from '#main/base/program-output.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import type { SearchEngine } from './search-request.ts'
import { prepareTextSearchArguments, type TextSearchParams } from './text-search-schema.ts'
import { createTextSearchTool } from './text-search-tool.ts'

/**
 * Ripgrep is optional on the machine that runs the tests. Without it the list leaves it out, as
 * the search would go on to another engine and test that one twice.
 */
const hasRipgrep = await readProgramOutput('rg', ['--version'], { timeout: 5000 }).catch(() => undefined)
const engines: SearchEngine[] = hasRipgrep ? ['rg', 'grep', 'node'] : ['grep', 'node']

provideTemporaryHome()
let folder: string

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  folder = mkdtempSync(path.join(tmpdir(), 'korvane-search-'))
})

afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

function writeFiles(files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    const file = path.join(folder, name)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, text)
  }
}

const MARK = '   ← match'

/**
 * Removes the temporary folder from the text, so expectations can name files as `/a.txt`. The rows
 * are the matching lines without their mark, sorted as text since engines differ in their order.
 * That is why `120:` comes before `2:`.
 */
async function search(params: Partial<TextSearchParams>, signal?: AbortSignal) {
  const all = { patterns: ['needle'], paths: ['.'], contextLines: 0, ...params }
  const { content, details } = await createTextSearchTool(folder).execute('call', all, signal)
  const [part] = content
  const text = part?.type === 'text' ? part.text.replaceAll(folder, '') : ''
  const rows = text.split('\n').flatMap((line) => (line.endsWith(MARK) ? line.slice(0, -MARK.length) : []))
  return { text, details, rows: rows.sort() }
}

test.each(engines)('%s finds each line, wherever and however it stands', async (engine) => {
  // The spaces and capitals show that the setting is trimmed and lowercased before it is compared.
  vi.stubEnv('KORVANE_TEXT_SEARCH_ENGINE', ` ${engine.toUpperCase()} `)
  writeFiles({
    '2026-01-02T12:30:05.log': 'one\r\ntwo needle\r\n\u2028needle 3',
    'src/a.ts': 'Needle\nneedle thread\n',
    'src/deep/b.md': `${'x\n'.repeat(119)}needle`,
    'node_modules/c.ts': 'needle',
    'src/system-config.db': 'needle',
    'src/picture.png': '\0\0needle',
  })
  // The link leads out of the folder, and no row is expected from it.
  symlinkSync(OUTSIDE_FILE, path.join(folder, 'src/link.ts'))

  const found = await search({})
  expect(found.text).toContain('### /2026-01-02T12:30:05.log  (2 处)\n\n```\n2: two needle\r   ← match')
  expect(found.rows).toEqual(['120: needle', '2: needle thread', '2: two needle\r', '3: \u2028needle 3'])
  expect(found.details).toMatchObject({ success: true, totalMatches: 4, totalFiles: 3, truncated: false })

  const inCode = await search({ filePattern: '*.{ts,js}', caseSensitive: false })
  expect(inCode.rows).toEqual(['1: Needle', '2: needle thread'])
  // An empty list replaces the default exclusions, so the file in `node_modules` is found now.
  expect((await search({ excludeDirs: [], filePattern: 'c.*' })).rows).toEqual(['1: needle'])
  const patterns = ['^needle', 'd$']
  const foundTwice = await search({ paths: ['src/a.ts', 'src'], filePattern: '*.ts', patterns, regex: true })
  expect(foundTwice.rows).toEqual(['2: needle thread', '2: needle thread'])
  // A pattern that begins with dashes must reach a program as a pattern, not as an option.
  expect((await search({ patterns: ['--needle('] })).text).toBe('未找到匹配。搜索模式：`--needle(`')
  const cut = await search({ filePattern: '*.log', maxMatches: 1 })
  expect(cut.details).toMatchObject({ totalMatches: 1, truncated: true })
})

test('the answer shows the lines around each match, by file or by pattern', async () => {
  // The programs find files in any order.
  vi.stubEnv('KORVANE_TEXT_SEARCH_ENGINE', 'node')
  writeFiles({ 'b.txt': 'one\ntwo\nthree\nfour\n', 'a.txt': `${'-\n'.repeat(9)}two\n${'x'.repeat(20_000)}` })
  const byFile = await search({ patterns: ['two', 'three'], contextLines: 1 })
  expect(byFile.text.replace(/x{9,}/, 'x')).toBe(
    [
      '**Text Search 结果**：找到 3 个匹配\n模式：`two`, `three`\n',
      '### /a.txt  (1 处)\n\n```\n 9: -\n10: two   ← match\n11: x…\n```\n',
      '### /b.txt  (2 处)\n\n```\n1: one\n2: two   ← match\n3: three\n```',
      '```\n2: two\n3: three   ← match\n4: four\n```\n',
    ].join('\n'),
  )
  // There are three matching lines. `b.txt` is listed first and fills the limit of two, so `a.txt`
  // drops out of the answer.
  const byPattern = await search({
    patterns: ['two', 'three'],
    groupBy: 'pattern',
    maxMatches: 2,
    paths: ['b.txt', 'a.txt'],
  })
  expect(byPattern.text).toBe(
    [
      '**Text Search 结果**：找到 2 个匹配 (已截断到前 2 条)\n模式：`two`, `three`\n',
      '### pattern: `three`  (1 处)\n\n- /b.txt:3\n```\n3: three   ← match\n```\n',
      '### pattern: `two`  (1 处)\n\n- /b.txt:2\n```\n2: two   ← match\n```\n',
    ].join('\n'),
  )
})

test.each<[Partial<TextSearchParams>, string]>([
  [{ paths: [] }, 'paths 参数必填，请明确指定搜索路径，如 { paths: ["src"] }'],
  [{ patterns: ['a\nb'] }, '搜索逐行进行'],
  [{ paths: ['.', OUTSIDE_FILE] }, `路径不在允许范围: ${OUTSIDE_FILE}`],
  [{ paths: ['.', 'none'] }, '路径不存在: /none'],
  [{ patterns: ['('], regex: true }, '无效正则表达式 "(": '],
])('a call with %j fails with a readable reason', async (params, reason) => {
  // Failures come back as an ordinary result and don't reject the call.
  const { text, details } = await search(params)
  expect(text).toContain(`❌ text_search 失败: ${reason}`)
  expect(details?.success).toBe(false)
})

test('a cancel ends a search at once, even within a regular expression that takes for ever', async () => {
  // The nested repetition tries a vast number of ways to split the 100 letters before the `!`
  // makes it fail, so the search is still busy when the cancel comes.
  writeFiles({ 'a.txt': `${'a'.repeat(100)}!` })
  const controller = new AbortController()
  const answer = search({ patterns: ['^(a+)+$'], regex: true }, controller.signal)
  setTimeout(() => controller.abort(), 200)
  expect((await answer).text).toBe('❌ text_search 失败: text_search 被取消')
  // The signal is already aborted here, so the call ends before it searches.
  expect((await search({}, controller.signal)).text).toBe('❌ text_search 失败: text_search 被取消')
})

test('arguments that a model wrote as texts are read as what they mean', () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const args = {
    patterns: ' ["a"]',
    paths: 'src',
    excludeDirs: '[broken',
    maxMatches: '5',
    contextLines: 'x',
    regex: 'TRUE',
  }
  // The paths, the broken list and the `x` keep their texts, as none of them can be read as the
  // type that is due.
  expect(prepareTextSearchArguments(args)).toEqual({ ...args, patterns: ['a'], maxMatches: 5, regex: true })
  expect(prepareTextSearchArguments(undefined)).toBeUndefined()
})
