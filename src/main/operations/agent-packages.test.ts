/*
 * Moves whole agents through real archive files: an agent is built in a temporary home, exported,
 * and imported beside the original. The other tests cover requests that are refused and an export
 * stopped halfway. Temporary files go to a folder of each test's own, which must be empty once the
 * test is over.
 */
import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setDefaultSkillPath } from '#main/config/skill-paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getMemoryFilePath, writeMemory } from '#main/tools/memory-tool/memory-files.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startGateway } from '#test/support/gateway.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import { agentPackageOperations, stopAgentPackages } from './agent-packages.ts'

const home = provideTemporaryHome()
const call = serveToPage(agentPackageOperations)
const inHome = (...parts: string[]) => path.join(home.folder, ...parts)

/**
 * The mode takes effect only when the file is created, so it has no use for one that exists.
 */
function write(file: string, content: string, mode?: number): void {
  mkdirSync(path.dirname(inHome(file)), { recursive: true })
  writeFileSync(inHome(file), content, { mode })
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  // A fresh folder per test lets the check afterwards see exactly what that test left behind.
  vi.stubEnv('TMPDIR', mkdtempSync(inHome('tmp-')))
})
afterEach(() => {
  expect(readdirSync(process.env.TMPDIR!)).toEqual([])
  vi.restoreAllMocks()
})

/** Too large to be packed in one go. */
const LARGE = randomBytes(1_000_000).toString('hex')

/** An agent with a skill, a memory, a project and a history that names the project's files. */
async function startWithAgent() {
  // The tree mixes what must travel with what must not: `node_modules`, `.git` and two of the
  // links are missing from the listings after the import.
  const store = SystemConfigStore.getInstance()
  store.saveSkillDirs([inHome('skills')])
  write('skills/demo/SKILL.md', '# Demo')
  write('skills/demo/run.sh', 'echo', 0o755)
  write('skills/demo/.env', 'KEY=1', 0o600)
  write('skills/demo/node_modules/a/index.js', '')
  write('项目/src/a.txt', 'a')
  write('项目/.git/config', '')
  write('项目/large', LARGE)
  mkdirSync(inHome('项目/empty'))
  // This link leads back to the project's root and the next one to itself, so following either
  // blindly would never end. `current` points to a plain folder and does arrive.
  symlinkSync(inHome('项目'), inHome('项目/src/back'))
  symlinkSync('itself', inHome('项目/itself'))
  symlinkSync('src', inHome('项目/current'))
  const host = await startGateway([])
  const boundFolder = inHome('项目')
  // The slash in the title would split a path if the name were used unchanged for a file or
  // folder.
  const { id } = await host.gateway.createTab({ title: '甲/乙', boundFolder, workPrompt: '简短' })
  await writeMemory('喜欢茶', id)
  const sessions = host.gateway.getSessionManager()
  await sessions.saveUserMessage(id, `看 ${boundFolder}/src/a.txt`)
  await sessions.saveAssistantMessage(id, '好')
  return { ...host, id, [Symbol.asyncDispose]: () => host[Symbol.asyncDispose]() }
}

const everything = { includeMemory: true, includeHistory: true, includeProjectDirectory: true }

test.each(['', '密 码"$x'])('a whole agent moves through a file, password %o', async (password) => {
  await using host = await startWithAgent()
  // The archive is written into the very project that is packed, and must not turn up in the
  // imported copy.
  const savePath = inHome('项目/agent.zip')
  const request = { tabId: host.id, skillNames: ['demo'], ...everything, password, savePath }
  expect(await call('tab:export-agent', request)).toEqual({
    success: true,
    zipPath: savePath,
    savedPath: savePath,
  })
  // A separate program tests the archive, so the export isn't judged by the import alone. No shell
  // is involved, so the quote, space and dollar sign of the password arrive unchanged.
  expect(
    execFileSync('unzip', [...(password ? ['-P', password] : []), '-tq', savePath]).toString(),
  ).toContain('No errors')

  // Another skill folder makes the import install `demo` anew instead of finding the one it was
  // exported from.
  SystemConfigStore.getInstance().saveSkillDirs([inHome('other-skills')])
  setDefaultSkillPath(inHome('other-skills'))
  if (password) {
    // Both a missing and a wrong password must fail with their own message, and the right one must
    // still work afterwards.
    for (const [wrong, error] of [
      ['', '解压失败：文件有密码保护，请输入密码'],
      ['x', expect.stringMatching(/^解压失败：密码错误/)],
    ] as const) {
      expect(await call('tab:import-agent', { zipPath: savePath, password: wrong })).toEqual({
        success: false,
        error,
      })
    }
  }
  const answer = await call('tab:import-agent', { zipPath: savePath, password })
  if (!answer.success) throw new Error(answer.error)
  const { tab, projectDirectoryPath: project } = answer
  // The exported tab still exists, so its name is taken and the new one gets a number.
  expect(answer).toMatchObject({ tab: { title: '甲/乙 (1)' }, skills: ['demo'], skippedSkills: [] })
  // Only the user's message names the project folder, and does so once.
  expect(answer.historyProjectPathReplacement).toMatchObject({ totalMatches: 1, skippedReason: null })

  expect(readdirSync(project!, { recursive: true }).sort()).toEqual([
    ...['current', 'current/a.txt', 'empty', 'large', 'src', 'src/a.txt'],
  ])
  // Compared to a boolean, so that a failure doesn't print two strings of two million characters.
  expect(readFileSync(path.join(project!, 'large'), 'utf8') === LARGE).toBe(true)
  expect(readdirSync(inHome('other-skills/demo')).sort()).toEqual(['.env', 'SKILL.md', 'run.sh'])
  // The mask drops the file type bits and keeps the permissions.
  const getMode = (name: string) => statSync(inHome('other-skills/demo', name)).mode & 0o777
  expect([getMode('run.sh'), getMode('.env')]).toEqual([0o755, 0o600])
  expect(readFileSync(getMemoryFilePath(tab.id), 'utf8')).toBe('喜欢茶')
  expect(SystemConfigStore.getInstance().getTabConfig(tab.id)).toMatchObject({
    boundFolder: project,
    workPrompt: '简短',
  })
  const messages = await host.gateway.getSessionManager().loadRecentMessages(tab.id)
  // The old folder in the message has become the new one, so the history fits the moved project.
  expect(messages.map(({ content }) => content)).toEqual([`看 ${project}/src/a.txt`, '好'])
  expect(host.getEvents('tab:history-loaded').at(-1)).toMatchObject({ tabId: tab.id })
})

test('what cannot be exported is answered, and nothing is written', async () => {
  await using host = await startWithAgent()
  const savePath = inHome('agent.zip')
  // Names that would climb out of the skill folder are answered like skills that don't exist.
  const cases: [request: object, error: string][] = [
    [{ tabId: host.id, skillNames: ['../skills/demo'] }, 'Skill "../skills/demo" 不存在'],
    [{ tabId: host.id, skillNames: ['..'] }, 'Skill ".." 不存在'],
    [{ tabId: 'default', includeProjectDirectory: true }, '当前智能体未绑定可导出的项目目录'],
  ]
  for (const [request, error] of cases) {
    expect(await call('tab:export-agent', { savePath, ...request })).toEqual({ success: false, error })
  }
  expect(existsSync(savePath)).toBe(false)
})

test('what is stopped leaves nothing behind', async () => {
  await using host = await startWithAgent()
  const savePath = inHome('agent.zip')
  // Not awaited, since the export has to be under way when it is stopped.
  const exported = call('tab:export-agent', { tabId: host.id, ...everything, savePath })
  // The first entry in the temporary folder shows that work has begun; the large file keeps it
  // from ending too soon.
  await vi.waitFor(() => expect(readdirSync(process.env.TMPDIR!)).toHaveLength(1))
  await stopAgentPackages()
  // Checked before the export's own answer is awaited: stopping alone must wait for the cleaning
  // up.
  expect(readdirSync(process.env.TMPDIR!)).toEqual([])
  expect(await exported).toEqual({ success: false, error: '已停止' })
  // Matching by prefix also finds a partial file that carries a suffix.
  expect(readdirSync(home.folder).filter((name) => name.startsWith('agent.zip'))).toEqual([])
})
