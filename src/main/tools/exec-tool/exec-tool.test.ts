/*
 * Runs real shell commands through the tool in a temporary folder and checks the answers, the
 * reported file changes and the fate of the processes. `run` flattens a result into text, error
 * flag and changes, which most expectations read. Where processes matter, the commands write their
 * ids into files there, so a test can wait for a step to be reached instead of guessing a delay.
 * Console methods are mocked before a test, and timers and mocks are restored after it.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ToolResult } from '#main/agent-loop/contract.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import type { FileChange } from '#types/file-change.ts'
import { createBashTool } from './exec-tool.ts'
import { adaptToPlatform } from './run-command.ts'

const home = provideTemporaryHome()
/**
 * The folder is looked up at the call, not when the module loads: the first test deletes it and
 * later ones write into it again.
 */
const inHome = (name: string) => path.join(home.folder, name)

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  // Stands here and not in the test that fakes them, so that a failed expectation can't leave
  // later tests with timers that stand still.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

interface Call {
  timeout?: number
  signal?: AbortSignal
  onUpdate?: (result: ToolResult) => void
}

async function run(command: string, { timeout, signal, onUpdate }: Call = {}) {
  const { content, details, isError } = await createBashTool(home.folder).execute(
    'call',
    { command, timeout },
    signal,
    onUpdate,
  )
  const text = content.map((part) => (part.type === 'text' ? part.text : '')).join()
  return { text, isError, changes: (details?.fileChanges ?? []) as FileChange[], details }
}

/** Not merely waiting to be buried by its parent. */
const isAlive = (pid: number) =>
  /^[^Z]/.test(spawnSync('ps', ['-o', 'stat=', '-p', `${pid}`], { encoding: 'utf8' }).stdout)

describe.skipIf(process.platform === 'win32')('a command', () => {
  test('answers what it prints, or how it failed', async () => {
    // Leading blanks stay, only the end is trimmed. The pause matters: stdout and stderr are two
    // pipes, and without it `b` could arrive first.
    expect(await run(' printf "  中\\n"; pwd; sleep 0.2; echo b >&2')).toMatchObject({
      text: `  中\n${home.folder}\nb`,
      isError: undefined,
    })
    expect((await run('true')).text).toBe('✅ 命令执行成功（无输出）')
    expect(await run('echo a; exit 3')).toMatchObject({
      text: 'a\n\nCommand exited with code 3',
      isError: true,
    })
    expect(await run('kill -9 $$')).toMatchObject({ text: '命令被信号 SIGKILL 终止。', isError: true })
    // Input is closed, so `read` and `cat` meet the end of it at once instead of hanging.
    expect(await run('read line; echo "$line."; cat')).toMatchObject({ text: '.' })
    // Just at the limit: `: ` and 131,069 letters are 131,071 bytes, or 128 * 1024 - 1. The next
    // line has one byte more and is refused before a shell starts.
    expect((await run(`: ${'x'.repeat(131_069)}`)).isError).toBeUndefined()
    await expect(run(`: ${'x'.repeat(131_070)}`)).rejects.toThrow('命令过长')
    rmSync(home.folder, { recursive: true })
    expect(await run('true')).toMatchObject({
      text: `命令无法启动: 工作目录不存在: ${home.folder}`,
      isError: true,
    })
  })

  test('tells which files it has changed', async () => {
    // Written again with the same text, so it must not be listed: content is compared, not the
    // time of modification.
    writeFileSync(inHome('same.txt'), 'same\n')
    writeFileSync(inHome('old.txt'), 'one\n')
    const { changes, details } = await run(
      'echo same > same.txt; echo two >> old.txt; echo new > new.txt; echo >/dev/null',
    )
    expect(changes).toMatchObject([
      { filePath: inHome('old.txt'), status: 'modified', additions: 1, deletions: 0 },
      { filePath: inHome('new.txt'), displayPath: inHome('new.txt'), status: 'added', additions: 1 },
    ])
    // The number at the end is the place among the write targets, not among the changes:
    // `same.txt` holds place 0 and leaves no change.
    expect(changes[0]!.id).toMatch(/^call-\d+-1$/)
    expect(details?.fileChange).toBe(changes[0])

    // The first target is allowed, yet it must not appear either: targets are checked before the
    // shell starts, not while it runs.
    await expect(run(`echo x > made.txt; echo x > ${OUTSIDE_FILE}`)).rejects.toThrow('安全限制')
    expect(existsSync(inHome('made.txt'))).toBe(false)
    // The quoted arrow looks like a redirection to a path outside, but the closer reading finds
    // none, so the command runs.
    expect((await run('echo "(line) => /^a/.test(line)"')).text).toBe('(line) => /^a/.test(line)')
  })

  test('keeps the beginning and the end of a long output, and shows it while it grows', async () => {
    const updates: string[] = []
    const onUpdate = ({ content: [part] }: ToolResult) => {
      updates.push(part?.type === 'text' ? part.text : '')
      // Lets the waiting shell loop go on. Until then nothing but `first` is printed, which makes
      // the first update predictable.
      writeFileSync(inHome('shown'), '')
      // An update that fails must not harm the command; the tool logs it and goes on.
      throw new Error('outside active run')
    }
    const untilShown = 'until [ -e shown ]; do sleep 0.05; done'
    const line = `echo first; ${untilShown}; yes | head -c 100000000; echo last`
    const { text } = await run(line, { onUpdate })
    // Printed are 6 + 100,000,000 + 5 characters. 10,000 stay at the start and 40,000 at the end,
    // which leaves 99,950,011 omitted.
    expect(text).toMatch(/^first\ny[\s\S]*\n\[… 省略中间 9995\d{4} 个字符 …\]\n[\s\S]*y\nlast$/)
    expect(text.length).toBeLessThan(51_000)
    expect(updates[0]).toBe('first\n')
  })

  test('ends with all that it has started when it is stopped', async () => {
    const controller = new AbortController()
    // Three hard cases: the shell itself, a child that ignores SIGTERM and falls only to the later
    // SIGKILL, and a child of `timeout`, which has moved to another process group.
    const line = `echo $$ > 1; (trap '' TERM; exec sleep 50) & echo $! > 2; timeout 51 sh -c 'echo $$ > 3; sleep 52' | cat`
    const call = run(line, { signal: controller.signal })
    // This file is written last, so the other two are complete by then. The newline shows that the
    // number is whole.
    await vi.waitFor(() => expect(readFileSync(inHome('3'), 'utf8')).toMatch(/\n/), 5000)
    const pids = ['1', '2', '3'].map((name) => Number(readFileSync(inHome(name), 'utf8')))
    expect(pids.map(isAlive)).toEqual([true, true, true])
    controller.abort()
    await expect(call).rejects.toMatchObject({ name: 'AbortError' })
    await vi.waitFor(() => expect(pids.map(isAlive)).toEqual([false, false, false]), 5000)
    // With a signal already aborted no shell is started, hence no file.
    await expect(run('echo x > 4', { signal: controller.signal })).rejects.toMatchObject({
      name: 'AbortError',
    })
    expect(existsSync(inHome('4'))).toBe(false)
  })

  test('leaves its programs in the background alone when it ends by itself', async () => {
    const start = performance.now()
    // The child keeps the output pipe open for 50 seconds, so the answer has to come without
    // waiting for the pipe to close. `late` is printed after that and must not show up in the
    // text, which is then the bare id.
    const { text } = await run('(sleep 0.6; echo late; echo on > alive; exec sleep 50) & echo $!')
    expect(performance.now() - start).toBeLessThan(5000)
    const pid = Number(text)
    // Reached only if the pipe is still being read: printing `late` into a closed one would have
    // ended the child before this step.
    await vi.waitFor(() => expect(existsSync(inHome('alive'))).toBe(true), 5000)
    expect(isAlive(pid)).toBe(true)
    process.kill(pid)
  })

  test('ends after its time, or when it stays silent for long', async () => {
    // Half a second is rounded to 1 in the message.
    expect(await run('echo a; sleep 50 | cat', { timeout: 0.5 })).toMatchObject({
      text: 'a\n\n命令执行超时：已运行 1 秒，已强制终止。',
      isError: true,
    })
    // A timer can't wait for as long as this.
    expect((await run('echo a', { timeout: 1e9 })).text).toBe('a')

    // `setImmediate` stays real, as the loop below needs it to let the actual process get on.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const silent = run('echo $$ > pid; exec sleep 50')
    while (!existsSync(inHome('pid'))) await new Promise(setImmediate)
    await vi.advanceTimersByTimeAsync(300_000)
    expect((await silent).text).toBe(
      '命令执行超时：5 分钟内没有任何输出，已强制终止。请检查命令是否正确，或尝试其他方式。\n\nCommand exited with code 124',
    )
    // Fires the pending SIGKILL, due 2000 ms after SIGTERM, before the fake timers are dropped
    // with it.
    await vi.advanceTimersByTimeAsync(2000)
  })
})

test('on Windows a command writes UTF-8', () => {
  // The platform is a parameter, so this runs on any system. A `LANG` that is already set wins
  // over the default, while the encoding variables are always set.
  expect(adaptToPlatform('dir', { Path: 'C:\\', LANG: 'de' }, 'win32')).toEqual({
    command: 'chcp 65001 >nul 2>&1 && dir',
    env: { Path: 'C:\\', LANG: 'de', CHCP: '65001', PYTHONUTF8: '1', PYTHONIOENCODING: 'utf-8' },
  })
})
