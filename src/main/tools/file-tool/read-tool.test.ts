/*
 * Runs the read tool against real files in a temporary home, from the raw arguments to the answer.
 * The cases cover excerpts and their limits, files without readable text, the path boundary,
 * pattern searches and cancelling. Some failures are expected as thrown errors and others as
 * results, because the tool treats the two modes differently.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import { createReadTool, type ReadParams } from './read-tool.ts'

const home = provideTemporaryHome()

function write(content: string | Uint8Array, name = 'a.txt'): void {
  writeFileSync(path.join(home.folder, name), content)
}

/**
 * Prepares the arguments before executing, so numbers written as text and the like are tested
 * along with the reading. The temporary folder is shown as ~ to keep the expected texts the same
 * in each run.
 */
async function read(
  args: Partial<Record<keyof ReadParams | 'file_path', unknown>> = {},
  signal?: AbortSignal,
) {
  const tool = createReadTool(home.folder)
  const params = tool.prepareArguments!({ path: 'a.txt', ...args })
  const { content, ...result } = await tool.execute('call', params, signal)
  const texts = content.map((part) => (part.type === 'text' ? part.text.replaceAll(home.folder, '~') : ''))
  return { texts, ...result }
}

test('a file is answered as it stands, or in parts that fit', async () => {
  write('\uFEFFone\n  two\r\n')
  expect(await read({ file_path: 'a.txt' })).toEqual({ texts: ['one\n  two\r\n'] })
  expect((await read({ offset: 2, limit: 1 })).texts).toEqual(['  two\r'])
  expect((await read({ offset: 1, limit: 1 })).texts).toEqual([
    'one',
    '[第 1-1 行，共 3 行。继续读取请用 offset=2]',
  ])
  expect((await read({ offset: 3 })).texts).toEqual(['[第 3-3 行，共 3 行]'])
  await expect(read({ offset: 4 })).rejects.toThrow('offset 4 超出文件末尾（共 3 行）')

  // The empty line behind the last break is number 2001 and doesn't count as left over. One more
  // line of text does, and reading goes on from there.
  write('x\n'.repeat(2000))
  expect((await read()).texts).toHaveLength(1)
  write('x\n'.repeat(2001))
  expect((await read()).texts[1]).toContain('offset=2001')
  // Each line takes 30,000 bytes and its break. Two would come to 60,002, above the 51,200 that
  // fit, so only the first is answered.
  write(`${'中'.repeat(10_000)}\n`.repeat(3))
  expect((await read()).texts[1]).toContain('第 1-1 行，共 4 行。继续读取请用 offset=2')
})

test('what holds no text is told', async () => {
  write('')
  expect((await read()).texts).toEqual(['[文件存在，内容为空（0 字节）]'])
  expect(await read({ path: 'none' })).toMatchObject({ texts: ['[文件不存在: none]'], isError: true })
  // The zero bytes would make this an error as a file that isn't text, so the start of an image
  // has to be recognised first.
  write(Buffer.from('GIF89a\0\0'))
  expect(await read()).toEqual({
    texts: ['[图片文件不通过 read 传递内容。请调用 media_analysis 分析图片: a.txt]'],
    details: { imagePath: 'a.txt', requiresMediaAnalysis: true },
  })
  // Here the name alone decides, in capitals too, though the content is plain text of 4 bytes.
  write('text', 'a.PNG')
  expect(await read({ path: 'a.PNG' })).toEqual({
    texts: ['[图片文件已识别，read 不传递图片内容。请调用 media_analysis 分析: a.PNG]'],
    details: { success: true, imagePath: 'a.PNG', size: 4, requiresMediaAnalysis: true },
  })
  expect(await read({ path: 'b.png' })).toMatchObject({ texts: ['[文件不存在: b.png]'], isError: true })
  write('a\0')
  await expect(read()).rejects.toThrow('不是文本文件')
  mkdirSync(path.join(home.folder, 'folder'))
  await expect(read({ path: 'folder' })).rejects.toThrow('不是普通文件')
  // The named pipe below is made with mkfifo, which Windows doesn't have.
  if (process.platform === 'win32') return
  execFileSync('mkfifo', [path.join(home.folder, 'pipe')])
  await expect(read({ path: 'pipe' })).rejects.toThrow('不是普通文件')
})

test('nothing outside the boundary is read', async () => {
  // The link lies inside the folder and has the name of an image, so neither its place nor the
  // shortcut for images may get round the check of its target.
  symlinkSync(OUTSIDE_FILE, path.join(home.folder, 'link.png'))
  for (const target of [OUTSIDE_FILE, 'link.png']) {
    await expect(read({ path: target })).rejects.toThrow('安全限制')
    expect(await read({ path: target, pattern: 'localhost' })).toMatchObject({
      texts: [expect.stringMatching(/^❌ read \(pattern 模式\) 失败: 安全限制/)],
      isError: true,
    })
  }
})

test('a pattern shows its lines with those around them', async () => {
  write(Array.from({ length: 12 }, (_, index) => ([3, 5, 10].includes(index) ? 'x.y\r' : '-')).join('\n'))
  const { texts, details } = await read({ pattern: '.', contextLines: '1', maxMatches: 5, regex: 'no' })
  expect(texts).toEqual([
    [
      '**Read Pattern 结果**：`.` 在 ~/a.txt',
      '- 匹配 3 处（共 2 个片段）  文件 12 行\n',
      '```  片段 1/2  L3-L7\n 3: -\n 4: x.y\r  ← match\n 5: -\n 6: x.y\r  ← match\n 7: -\n```\n',
      '```  片段 2/2  L10-L12\n10: -\n11: x.y\r  ← match\n12: -\n```\n',
    ].join('\n'),
  ])
  expect(details).toEqual({
    success: true,
    totalMatches: 3,
    totalChunks: 2,
    totalLines: 12,
    truncated: false,
  })

  const cut = await read({ pattern: '^x.', regex: 'TRUE', contextLines: 0, maxMatches: 2 })
  expect(cut.texts[0]).toContain(
    '- ⚠️ 已截断到前 2 处匹配，如需完整结果请缩小 pattern 或提高 maxMatches\n\n```  片段 1/2  L4-L4\n',
  )
  expect(cut.details).toMatchObject({ totalMatches: 2, truncated: true })

  expect(await read({ pattern: 'X' })).toEqual({
    texts: ['未在 ~/a.txt 中找到 `X` 的匹配（共 12 行）'],
    details: { success: true, totalMatches: 0, totalLines: 12 },
  })
  expect(await read({ pattern: '(', regex: true })).toMatchObject({
    texts: [expect.stringMatching(/^\[无效的正则表达式: \( - .+\]$/)],
    details: { success: false, error: expect.stringMatching(/^invalid regex: /) },
  })
  expect(await read({ pattern: 'x', path: 'none' })).toEqual({
    texts: ['[文件不存在: ~/none]'],
    details: { success: false, error: 'file not found' },
  })
  // A blank pattern counts as none, so the limit applies and the first line is answered as it
  // stands.
  expect((await read({ pattern: '  ', limit: 1 })).texts[0]).toBe('-')
})

test('a cancel ends a regular expression that takes for ever', async () => {
  // The closing "!" rules out a match, and the nested repetition makes the expression try a number
  // of splits that doubles with each "a". The timer below can fire only while this thread isn't
  // the one that is matching.
  write(`${'a'.repeat(100)}!`)
  const controller = new AbortController()
  const answer = read({ pattern: '^(a+)+$', regex: true }, controller.signal)
  setTimeout(() => controller.abort(), 200)
  await expect(answer).rejects.toMatchObject({ name: 'AbortError' })
})
