/*
 * Runs importAgent on real archives in a temporary home, written by zip.js or by the zip program.
 * Each test puts its archive at the same path, loads it and then looks at the result, the error or
 * the folders on disk. The hooks move the system's temporary folder into that home and check after
 * each test that it is empty, so leftovers fail any test. A test that imports a history must
 * therefore remove the files it was given.
 */
import { execFileSync } from 'node:child_process'
import {
  createWriteStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { Writable } from 'node:stream'
import { TextReader, ZipWriter, type ZipWriterAddDataOptions } from '@zip.js/zip.js'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { cleanupImportedHistorySource, getTemporaryFiles, importAgent } from './agent-import.ts'

const home = provideTemporaryHome()
const inHome = (...parts: string[]) => path.join(home.folder, ...parts)
const archive = () => inHome('agent.zip')

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
  mkdirSync(inHome('tmp'))
  // os.tmpdir() reads this variable on POSIX systems, which brings the import's mkdtemp folder to
  // where afterEach looks.
  vi.stubEnv('TMPDIR', inHome('tmp'))
  mkdirSync(inHome('work'))
  SystemConfigStore.getInstance().saveWorkspaceDirs([inHome('work')])
})
afterEach(() => {
  expect(readdirSync(inHome('tmp'))).toEqual([])
  vi.restoreAllMocks()
})

type ArchiveEntry = [name: string, text: string, options?: ZipWriterAddDataOptions]

async function writeArchive(entries: ArchiveEntry[], password?: string): Promise<void> {
  const output = Writable.toWeb(createWriteStream(archive()))
  // A password given this way selects the library's AES encryption; the older kind comes from the
  // zip program in the first test.
  const zip = new ZipWriter(output, { useWebWorkers: false, ...(password && { password }) })
  for (const [name, text, options] of entries) await zip.add(name, new TextReader(text), options)
  await zip.close()
}

/**
 * `fields` are spread last, so they can replace a default, as `name: ''` does below.
 */
const createManifest = (fields: object = {}): ArchiveEntry => [
  'agent.json',
  JSON.stringify({ version: 1, type: 'korvane-agent', name: 'Wren', ...fields }),
]

const load = (existingTabNames: string[] = [], password = '') =>
  importAgent({ zipPath: archive(), password, existingTabNames })

test('a package of an older version, made by the zip program, opens', async () => {
  const old = '/Users/a/proj'
  // JSON.stringify leaves U+2028 as it is, so this checks that it isn't taken for the end of a
  // line. The path occurs twice, once with slashes and once with backslashes, which makes the 2 in
  // totalMatches.
  const line = { role: 'user', content: `在 ${old}/b.txt\u2028${'\\Users\\a\\proj\\b.txt'}` }
  // A project name of ".." is emptied by sanitizePathSegment, so the folder falls back to
  // "Wren-project". The second history line isn't JSON: its path has to stay unchanged and
  // uncounted. The \r\n after the first line comes out as \n.
  const files = {
    'agent.json': createManifest({
      includeProjectDirectory: true,
      projectDirectoryName: '..',
      projectDirectoryOriginalPath: old,
    })[1],
    'session.json': `${JSON.stringify(line)}\r\nbroken ${old}\n`,
    'turn-count.json': '{"userTurns":3}',
    'project-directory/b.txt': 'b',
  }
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(path.dirname(inHome('package', name)), { recursive: true })
    writeFileSync(inHome('package', name), text)
  }
  // Needs a zip program on the machine. The password isn't ASCII, so its bytes must be the same on
  // both sides.
  execFileSync('zip', ['-qr', '-P', '密码', archive(), '.'], { cwd: inHome('package') })
  // Takes the first choice of folder, so that the project has to go to "Wren-project (1)".
  mkdirSync(inHome('work/Wren-project'))

  // Names are compared without regard to case: "wren" blocks "Wren" and "WREN (1)" blocks "Wren
  // (1)", which leaves "Wren (2)".
  const result = await load(['wren', 'WREN (1)'], '密码')
  const project = inHome('work/Wren-project (1)')
  expect(result).toMatchObject({ name: 'Wren (2)', projectDirectoryPath: project, historyImported: true })
  expect(result.historyProjectPathReplacement).toMatchObject({ oldProjectPath: old, totalMatches: 2 })
  expect(readFileSync(path.join(project, 'b.txt'), 'utf8')).toBe('b')
  const content = `在 ${project}/b.txt\u2028${project.replaceAll('/', '\\')}\\b.txt`
  expect(readFileSync(result._historySourcePath!, 'utf8')).toBe(
    `${JSON.stringify({ role: 'user', content })}\nbroken ${old}\n`,
  )
  expect(readFileSync(result._turnCountSourcePath!, 'utf8')).toBe('{"userTurns":3}')
  // After a success these files belong to the caller, here the test; left in place, they would
  // fail afterEach.
  await Promise.all(getTemporaryFiles(result).map(cleanupImportedHistorySource))
})

test.each<[fault: string, entries: ArchiveEntry[], error: string | RegExp]>([
  ['a path that leads out', [['../x', 'a']], /不安全的路径 "\.\.\/x"$/],
  ['a path that leads out of a skill', [['skills\\a\\..\\..\\..\\x', 'a']], /不安全的路径/],
  ['an absolute path', [['/tmp/x', 'a']], /不安全的路径/],
  ['a drive', [['C:/x', 'a']], /不安全的路径/],
  ['a link', [['skills/a/x', '/etc/passwd', { unixMode: 0o120777 }]], /不安全的路径/],
  ['a size beyond reason', [['project-directory/x', 'a'.repeat(2 ** 20)]], /内容大小异常$/],
  ['a memory beyond reason', [['memory.md', 'a'.repeat(2 ** 25)]], /内容大小异常$/],
  [
    'no history in its folder',
    [['session/manifest.json', '{}']],
    '无效的 Agent 包：session 目录缺少历史分片',
  ],
])('an archive with %s is refused, and nothing stays', async (fault, entries, error) => {
  // The manifest and the project file are valid and the faulty entry comes last, where declareSize
  // changes the size.
  const project: ArchiveEntry = ['project-directory/a.txt', 'a']
  await writeArchive([createManifest({ includeProjectDirectory: true }), project, ...entries])
  // 3 * 2 ** 30 is 3,221,225,472, which still fits the unsigned 32-bit field.
  if (fault === 'a size beyond reason') declareSize(3 * 2 ** 30)
  await expect(load()).rejects.toThrow(error)
  expect(readdirSync(inHome('work'))).toEqual([])
  expect(existsSync(inHome('.agents/skills'))).toBe(false)
})

/** Of the archive's last file, in its list of contents. */
function declareSize(bytes: number): void {
  const data = readFileSync(archive())
  // These four bytes begin each record of a zip's central directory, and the uncompressed size
  // stands 24 bytes into it. Searching from the end finds the last file's record; the data itself
  // stays as it was.
  const record = data.lastIndexOf(Buffer.from([0x50, 0x4b, 1, 2]))
  data.writeUInt32LE(bytes, record + 24)
  writeFileSync(archive(), data)
}

test('what is no package is told apart', async () => {
  await expect(load()).rejects.toThrow('文件不存在')
  writeFileSync(archive(), 'no archive')
  await expect(load()).rejects.toThrow('解压失败：文件可能已损坏')
  // In turn: a manifest that isn't at the top level, text that doesn't parse, JSON that parses to
  // null, and an empty name.
  const cases: [entries: ArchiveEntry[], error: string][] = [
    [[['other/agent.json', '{}']], '无效的 Agent 包：缺少 agent.json'],
    [[['agent.json', '{']], '无效的 Agent 包：agent.json 格式错误'],
    [[['agent.json', 'null']], '无效的 Agent 包：非 Korvane Agent 格式'],
    [[createManifest({ name: '' })], '无效的 Agent 包：非 Korvane Agent 格式'],
  ]
  for (const [entries, error] of cases) {
    await writeArchive(entries)
    await expect(load()).rejects.toThrow(error)
  }
})

test('the newer encryption opens too, and skills that are there stay as they are', async () => {
  mkdirSync(inHome('.agents/skills/known'), { recursive: true })
  // A link to nothing still occupies its name: mkdir answers EEXIST, so the skill counts as
  // skipped.
  symlinkSync(inHome('nowhere'), inHome('.agents/skills/link'))
  const skills = ['known', 'link', 'new'].map((name): ArchiveEntry => [`skills/${name}/SKILL.md`, name])
  // Each of these characters takes three bytes in UTF-8, so the entry holds 3 MiB, while the
  // string's length is 2 ** 20.
  await writeArchive([createManifest(), ...skills, ['memory.md', '茶'.repeat(2 ** 20)]], 'ä')
  const result = await load([], 'ä')
  expect(result).toMatchObject({ skills: ['new'], memoryImported: true, historyImported: false })
  // Sorted because readdir promises no order.
  expect(result.skippedSkills.sort()).toEqual(['known', 'link'])
  expect(result._memoryContent).toHaveLength(2 ** 20)
  // Still empty, so the package's SKILL.md was not put into the existing folder.
  expect(readdirSync(inHome('.agents/skills/known'))).toEqual([])
})

test('names that a Chinese Windows has written are read', async () => {
  const file: ArchiveEntry = ['project-directory/XX.txt', 'a', { useUnicodeFileNames: false }]
  await writeArchive([createManifest({ includeProjectDirectory: true }), file])
  const data = readFileSync(archive())
  // The name stands both before the file's data and in the central directory, so both places are
  // changed. Two bytes replace two, which keeps all offsets valid, and the checksum covers only
  // the content.
  for (let at = data.indexOf('XX'); at > 0; at = data.indexOf('XX')) data.set([0xb1, 0xa8], at)
  writeFileSync(archive(), data)
  const { projectDirectoryPath } = await load()
  expect(readdirSync(projectDirectoryPath!)).toEqual(['报.txt'])
})

test('a cancelled import leaves nothing behind', async () => {
  const files = Array.from({ length: 500 }, (_, index): ArchiveEntry => [`project-directory/${index}`, 'a'])
  await writeArchive([createManifest({ includeProjectDirectory: true }), ...files])
  const request = { zipPath: archive(), existingTabNames: [] }
  // The expected word comes from the reason that a timeout signal carries.
  await expect(importAgent(request, { signal: AbortSignal.timeout(300) })).rejects.toThrow('timeout')
  expect(readdirSync(inHome('work'))).toEqual([])
})
