/*
 * Checks how Python and the document converter are found, first against a table of faked program
 * outputs and then with real scripts in a temporary home. The table hands its own reader to the
 * detection, so no interpreter is started there. The test of the kept result goes through the
 * default reader instead and needs the stubbed search path and shell. Both the environment and the
 * detected status live in module variables, which is why they are reset after each test.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { resetShellPathCache } from '../shell-env/shell-env.ts'
import { formatPythonCommand, getMarkitdownInstallCommand } from './python-install.ts'
import { detectPythonRuntime, getPythonRuntimeStatus, resetPythonRuntimeCache } from './python-runtime.ts'

const home = provideTemporaryHome()

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
  vi.stubEnv('PATH', home.folder)
  writeProgram('shell', 'exit 0')
  vi.stubEnv('SHELL', path.join(home.folder, 'shell'))
})

afterEach(() => {
  vi.useRealTimers()
  resetShellPathCache()
  resetPythonRuntimeCache()
  vi.restoreAllMocks()
})

function writeProgram(name: string, script: string): void {
  writeFileSync(path.join(home.folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
}

/** What the system's programs print; every other call fails. */
type Outputs = Record<string, string>

/**
 * `/odd` answers without a version number and is listed as unknown instead of being dropped.
 */
const OLD = { 'which -a python3': '/old\n/odd', '/old --version': 'Python 3.9.18', '/odd --version': 'hello' }
/**
 * No pip answer is given here, so this Python is supported but ranks behind one with pip.
 */
const NEW = { 'which -a python3.12': '/new', '/new --version': 'Python 3.12' }
/**
 * Version 4.0 passes although its minor number is below 10, since a higher major number is enough.
 */
const PIP = { 'which -a python': '/pip', '/pip --version': 'Python 4.0.1', '/pip -m pip --version': 'pip 25' }
/**
 * The first path is a Store placeholder and is filtered out; the launcher remains and needs `-3`
 * before its other arguments.
 */
const WINDOWS = {
  'where.exe python.exe': 'C:\\Users\\me\\AppData\\Local\\Microsoft\\WindowsApps\\python.exe\r\n',
  'where.exe py.exe': 'C:\\Windows\\py.exe\r\n',
  'C:\\Windows\\py.exe -3 --version': 'Python 3.13.0\r\n',
}

test.each<[string, Outputs, object]>([
  ['linux', {}, { code: 'PYTHON_NOT_INSTALLED', message: '未检测到可执行的 Python。' }],
  [
    'linux',
    OLD,
    {
      code: 'PYTHON_VERSION_UNSUPPORTED',
      message:
        '检测到 Python，但版本均低于 markitdown 要求的 Python 3.10+：/old (Python 3.9.18)、/odd (版本未知)',
    },
  ],
  [
    'linux',
    { ...OLD, ...NEW, ...PIP },
    { code: 'MARKITDOWN_NOT_INSTALLED', compatiblePython: { path: '/pip' } },
  ],
  [
    'linux',
    { ...NEW, ...PIP, '/pip -m markitdown --help': '' },
    { python: { path: '/pip' }, invocation: { command: '/pip', args: ['-m', 'markitdown'] } },
  ],
  [
    'linux',
    { ...OLD, 'which -a markitdown': '/broken\n/works', '/works --help': '' },
    { python: { path: '/works' }, invocation: { command: '/works', args: [] } },
  ],
  ['win32', WINDOWS, { compatiblePython: { path: 'C:\\Windows\\py.exe', args: ['-3'] } }],
])('on %s, %j tells which Python converts documents', async (platform, outputs, status) => {
  const readOutput = async (program: string, args: string[]) => {
    // An empty string is a successful call that printed nothing, hence the comparison with
    // undefined.
    const output = outputs[[program, ...args].join(' ')]
    if (output === undefined) throw new Error('failed')
    return output
  }
  expect(await detectPythonRuntime(platform as NodeJS.Platform, readOutput)).toMatchObject(status)
})

test('a missing converter is looked for again after a while, a found one is kept', async () => {
  // The system's own lookup isn't on the search path of this test.
  writeProgram('which', `[ -x "${home.folder}/$2" ] && echo "${home.folder}/$2"`)
  // Only the date is faked: the child processes and their time limits still need real timers.
  vi.useFakeTimers({ toFake: ['Date'] })
  expect((await getPythonRuntimeStatus()).available).toBe(false)
  writeProgram('markitdown', 'exit 0')
  expect((await getPythonRuntimeStatus()).available).toBe(false)
  // One millisecond past the 5000 for which a failed search is kept.
  vi.setSystemTime(Date.now() + 5001)
  expect((await getPythonRuntimeStatus()).available).toBe(true)
  writeProgram('markitdown', 'exit 1')
  // A found converter has no expiry, so even a broken script goes unnoticed until the reset below.
  vi.setSystemTime(Date.now() + 1e9)
  expect((await getPythonRuntimeStatus()).available).toBe(true)
  resetPythonRuntimeCache()
  expect((await getPythonRuntimeStatus()).available).toBe(false)
})

test('the install command is shown as one types it', () => {
  const python = { path: "/it's/python3", args: [], pipAvailable: true, markitdownAvailable: false }
  // The last two parts of the command are cut off and not compared.
  const install = (virtualEnvironment: boolean) =>
    getMarkitdownInstallCommand({ ...python, virtualEnvironment })?.slice(0, -2) ?? []
  expect(formatPythonCommand(install(false), 'linux')).toBe(
    `'/it'\\''s/python3' -m pip install --user 'markitdown[all]'`,
  )
  expect(formatPythonCommand(install(true), 'win32')).toBe(`"/it's/python3" -m pip install "markitdown[all]"`)
})
