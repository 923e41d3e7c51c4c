/*
 * Runs the write and edit tools on real files in a temporary home and checks both their answers
 * and the bytes on disk. The tests go through one helper that prepares the arguments and executes
 * the tool, except where writeAllowedFile is called directly. The network is replaced by a fake
 * fetch that fails until a test chooses an answer for the decision model.
 */
import {
  chmodSync,
  chownSync,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { emptySlots } from '#main/base/slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { type DecisionRequest, VAD_DECISION_URL } from '#main/tools/smart-decision/smart-decision-client.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import { getFileTools } from './file-tool.ts'
import { writeAllowedFile } from './write-allowed-file.ts'

const home = provideTemporaryHome()
const inHome = (name: string) => path.join(home.folder, name)
const read = (name: string) => readFileSync(inHome(name), 'utf8')
/** The services of the decision model. */
const service = vi.fn<typeof fetch>()

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  // The reset also removes the answer that an earlier test chose, so each test begins with a
  // service that can't be reached.
  service.mockReset().mockRejectedValue(new Error('offline'))
  vi.stubGlobal('fetch', service)
})
afterEach(() => {
  emptySlots()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function call(name: 'write' | 'edit', args: Record<string, unknown>, signal?: AbortSignal) {
  const tool = getFileTools(home.folder).find((candidate) => candidate.name === name) as AgentTool
  // The arguments are prepared before execution, so a test may pass other forms of them, such as
  // file_path instead of path.
  const { content, ...result } = await tool.execute('call', tool.prepareArguments!(args), signal)
  return { text: content[0]?.type === 'text' ? content[0].text : '', ...result }
}

const edit = (oldText: string, newText: string, file = 'a.txt', signal?: AbortSignal) =>
  call('edit', { path: file, oldText, newText }, signal)

test('a write makes what is missing and tells the change', async () => {
  const { text, details } = await call('write', { file_path: 'new/folder/a.txt', content: 'one\ntwo' })
  expect(text).toBe('✅ 已写入文件: new/folder/a.txt')
  expect(read('new/folder/a.txt')).toBe('one\ntwo')
  expect(details).toMatchObject({
    success: true,
    fileChange: {
      filePath: inHome('new/folder/a.txt'),
      displayPath: 'new/folder/a.txt',
      status: 'added',
      additions: 2,
    },
  })
  // Writing the same content again still counts as a modification, but with no added or deleted
  // lines.
  const again = await call('write', { path: 'new/folder/a.txt', content: 'one\ntwo' })
  expect(again.details?.fileChange).toMatchObject({ status: 'modified', additions: 0, deletions: 0 })
  // A temporary file left beside the target would show up in this list.
  expect(readdirSync(inHome('new/folder'))).toEqual(['a.txt'])
})

// Skipped on Windows, which lacks such modes and owners.
test.skipIf(process.platform === 'win32')(
  'a changed file keeps its mode, owner, links and names',
  async () => {
    writeFileSync(inHome('a.txt'), 'old')
    const isRoot = process.getuid?.() === 0
    // Only root may give a file to somebody else, so the owner is checked just for root.
    if (isRoot) chownSync(inHome('a.txt'), 1234, 1234)
    chmodSync(inHome('a.txt'), 0o751)
    symlinkSync('a.txt', inHome('link'))
    // The old text is longer than the new one on purpose: a file overwritten in place without
    // being shortened would read "new and longer". The hard link below gives it a second name,
    // which rules out replacing it by a rename.
    writeFileSync(inHome('b.txt'), 'old and longer')
    linkSync(inHome('b.txt'), inHome('second'))

    // The symbolic link leads to a.txt, which is replaced by a new file that must take over mode
    // and owner. The link itself has to survive, or a.txt would keep its old text.
    await edit('old', 'new', 'link')
    await edit('old and longer', 'new', 'second')
    expect([read('a.txt'), read('link'), read('b.txt'), read('second')]).toEqual(['new', 'new', 'new', 'new'])
    const { mode, uid } = statSync(inHome('a.txt'))
    expect(mode & 0o777).toBe(0o751)
    if (isRoot) expect(uid).toBe(1234)
    expect(readdirSync(home.folder).filter((name) => name.startsWith('.korvane-'))).toEqual([])
  },
)

test('an edit changes nothing but the named places, in whatever encoding the file is', async () => {
  // In UTF-8 the byte C4 needs a continuation byte after it, and E3 is none, so the file isn't
  // valid UTF-8. It also begins with a byte order mark.
  const greeting = Buffer.concat([Buffer.from('\uFEFFhello\r\n'), Buffer.from([0xc4, 0xe3])])
  writeFileSync(inHome('a.txt'), greeting)
  const { text, details } = await edit('hello\n', 'bye\n')
  expect(text).toBe('✅ 已修改文件: a.txt')
  expect(details?.fileChange).toMatchObject({ status: 'modified', additions: 1, deletions: 1 })
  // Latin-1 maps each byte to one character, so this compares the raw bytes: the mark, the Windows
  // line end and the two odd bytes are all kept.
  expect(readFileSync(inHome('a.txt')).toString('latin1')).toBe('\xEF\xBB\xBFbye\r\n\xC4\xE3')
  // The ASCII edit above was possible in this file, but text beyond ASCII is refused.
  expect((await edit('bye', '再见')).text).toContain('不是 UTF-8 编码')
})

test('agents that change one file at once lose nothing, and each shows its own change', async () => {
  // The dash at the end keeps each word unique: "word-1" would also be found in "word-10-", but
  // "word-1-" isn't.
  const words = Array.from({ length: 20 }, (_, index) => `word-${index}-`)
  writeFileSync(inHome('a.txt'), words.join('\n'))
  // All edits start together. If two of them read the same content, the later write would undo the
  // earlier one and a word would stay unchanged.
  const results = await Promise.all(words.map((word) => edit(word, `${word}changed`)))
  expect(read('a.txt')).toBe(words.map((word) => `${word}changed`).join('\n'))
  const changes = results.map(({ details }) => details?.fileChange)
  expect(changes).toEqual(words.map(() => expect.objectContaining({ additions: 1, deletions: 1 })))
})

test('a failed edit leaves the file and tells the reason', async () => {
  writeFileSync(inHome('a.txt'), 'a a')
  // A failed edit resolves with isError instead of rejecting, and carries no fileChange.
  const failure = async (args: Record<string, unknown>) => {
    const { text, details, isError } = await call('edit', args)
    expect([isError, details?.success, details?.fileChange]).toEqual([true, false, undefined])
    return text
  }
  const edits = [{ oldText: 'a', newText: 'b' }]
  expect(await failure({ path: 'a.txt', edits })).toBe(
    '❌ 编辑失败: edits[0] 的 oldText 在文件中出现 2 次，请加入前后文使其唯一',
  )
  expect(await failure({ edits })).toBe('❌ 编辑失败: 缺少 path 参数')
  expect(await failure({ path: 'a.txt', edits: '[{' })).toBe('❌ 编辑失败: edits 必须是非空的替换列表')
  expect(await failure({ path: 'none', edits })).toBe(`❌ 编辑失败: 文件不存在: ${inHome('none')}`)
  expect(read('a.txt')).toBe('a a')
})

// Unlike a failed edit, a path outside the boundary rejects the call.
test('nothing outside the boundary is written, also when a link changes after the check', async () => {
  symlinkSync(path.dirname(OUTSIDE_FILE), inHome('link'))
  for (const target of [OUTSIDE_FILE, 'link/korvane-test']) {
    await expect(call('write', { path: target, content: '' })).rejects.toThrow('安全限制')
    await expect(edit('a', 'b', target)).rejects.toThrow('安全限制')
  }
  const store = SystemConfigStore.getInstance()
  const settings = store.getWorkspaceSettings()
  // Only the first reading of the settings allows everything; later ones see the real folders.
  // This stands for a path that passes the first check and leads elsewhere once the file is
  // opened.
  vi.spyOn(store, 'getWorkspaceSettings').mockReturnValueOnce({ ...settings, workspaceDirs: ['/'] })
  // EACCES is as good, for a user who can't open the file at all. The file's own content is
  // written, so that even a failing test would leave it as it was.
  await expect(writeAllowedFile(OUTSIDE_FILE, readFileSync(OUTSIDE_FILE))).rejects.toThrow(/安全限制|EACCES/)

  mkdirSync(inHome('folder'))
  await expect(call('write', { path: 'folder', content: '' })).rejects.toThrow()
})

// The signal is aborted before the call. Both tools must reject with it, and the edit must not ask
// the decision model either.
test('a cancelled call changes nothing and asks nobody', async () => {
  writeFileSync(inHome('a.txt'), 'a')
  const signal = AbortSignal.abort()
  await expect(edit('a', 'b', 'a.txt', signal)).rejects.toMatchObject({ name: 'AbortError' })
  await expect(call('write', { path: 'b.txt', content: '' }, signal)).rejects.toMatchObject({
    name: 'AbortError',
  })
  expect([read('a.txt'), existsSync(inHome('b.txt'))]).toEqual(['a', false])
  expect(service).not.toHaveBeenCalled()
})

/** The decision model's next answer. */
function choose(choice: string, confidence?: number) {
  // One fake serves every request: the decision address gets the choice, and any other address
  // gets a key. It holds until the next choice, and a confidence left out is missing from the JSON
  // too.
  service.mockImplementation(async (url) =>
    Response.json(
      url === VAD_DECISION_URL
        ? { answers: { edit_candidate: { choice, confidence } } }
        : { success: true, apiKey: 'key' },
    ),
  )
}

/**
 * Reads the body of the latest request, so it must follow an edit that asked the decision model.
 */
function readLastQuestion() {
  const { state, questions }: DecisionRequest = JSON.parse(String(service.mock.lastCall?.[1]?.body))
  return { state, criteria: questions.edit_candidate!.criteria }
}

// The wanted text has one blank where the file has two, and a semicolon that the file lacks, so it
// can't match exactly.
test('a text that the file words otherwise is found among its most similar parts', async () => {
  const original = 'function add(a, b) {\r\n  return  a + b\r\n}\r\n\r\nadd(1, 2)\r\n'
  writeFileSync(inHome('a.txt'), original)
  const wrong = 'function add(a, b) {\n  return a + b;\n}'
  // A low confidence, the answer "none" and a candidate that was never offered must each fail the
  // edit and leave the file alone.
  choose('candidate_1', 0.59)
  expect((await edit(wrong, '')).isError).toBe(true)
  choose('none', 1)
  expect((await edit(wrong, '')).isError).toBe(true)
  choose('candidate_99')
  expect((await edit(wrong, '')).isError).toBe(true)
  expect(read('a.txt')).toBe(original)

  choose('candidate_1')
  const { details } = await edit(wrong, 'const add = 1\n')
  expect(details).toMatchObject({ success: true, editOptimizedBy: 'vad-beta' })
  // The first candidate ends at the brace, without its line end. The line feed of the new text is
  // therefore added to the two that follow, and becomes a Windows one like them.
  expect(read('a.txt')).toBe('const add = 1\r\n\r\n\r\nadd(1, 2)\r\n')

  const { state, criteria } = readLastQuestion()
  expect(state).toContain(`文件：${inHome('a.txt')}\n原始 oldText 未精确匹配。`)
  expect(Object.entries(criteria).slice(0, 3)).toEqual([
    ['candidate_1', 'function add(a, b) {\n  return  a + b\n}'],
    ['candidate_2', 'function add(a, b) {\n  return  a + b\n}\n'],
    ['candidate_3', 'function add(a, b) {\n  return  a + b'],
  ])
})

test('of several places the one that is meant is changed, and nothing around it', async () => {
  writeFileSync(inHome('a.txt'), 'top\n\n x = 1;\nmiddle\n\n x = 1;\nbottom')
  // Here even a confidence of 0.1 is enough, as the candidates are exact matches.
  choose('candidate_2', 0.1)
  const edits = [
    { oldText: 'x = 1', newText: 'y = 2' },
    { oldText: 'middle', newText: 'centre' },
  ]
  await call('edit', { path: 'a.txt', edits })
  expect(read('a.txt')).toBe('top\n\n x = 1;\ncentre\n\n y = 2;\nbottom')
  const { criteria } = readLastQuestion()
  expect(criteria).toMatchObject({
    candidate_1: '位置：约第 2-4 行\n代码片段：\n\n x = 1;\nmiddle',
    candidate_2: '位置：约第 5-7 行（位于后序已匹配编辑行 L4 之后）\n代码片段：\n\n x = 1;\nbottom',
  })
})
