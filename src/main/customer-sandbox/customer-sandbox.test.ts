// biome-ignore-all lint/suspicious/noTemplateCurlyInString: these are the shell's variables.
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { resetShellPathCache } from '#main/utils/shell-env/shell-env.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { checkCustomerServiceCall } from './customer-sandbox.ts'
import { readCustomerRules } from './customer-tab.ts'
import { runCustomerCommand } from './run-customer-command.ts'

const home = provideTemporaryHome()
const TAB = 'customer'
const inHome = (name: string) => path.join(home.folder, name)

// Each test starts with a work folder, two skills of which only "demo" is on the whitelist, and
// the system's own folder with scripts and sessions.
beforeEach(() => {
  vi.stubEnv('SHELL', '/bin/sh')
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'log').mockReturnValue()
  for (const folder of [
    'work/docs',
    'skills/demo/tools',
    'skills/other',
    '.korvane/scripts',
    '.korvane/sessions',
  ]) {
    mkdirSync(inHome(folder), { recursive: true })
  }
  const store = SystemConfigStore.getInstance()
  store.saveSkillDirs(['~/skills'])
  store.saveTabConfig(createTabConfig(TAB, { type: 'connector', connectorId: 'smart-kf' }))
  // This has to come after the tab is saved, because an UPDATE only changes rows that already
  // exist.
  setWhitelist('["demo"]')
})
afterEach(() => {
  resetShellPathCache()
  vi.restoreAllMocks()
})

function setWhitelist(skills: string): void {
  // There is no WHERE, so every tab gets the list. The text is put between single quotes as it is
  // and must not contain one itself.
  SystemConfigStore.getInstance().getDb().exec(`UPDATE agent_tabs SET skill_whitelist = '${skills}'`)
}

/**
 * The rules are read anew for every check, so a whitelist that a test changes halfway counts from
 * the next call on. Relative paths in the lines start from the work folder.
 */
const readRules = () => readCustomerRules(TAB, inHome('work'))
/**
 * Answers undefined for a line that may run, otherwise the reason for the refusal.
 */
const check = (command: string) => checkCustomerServiceCall('bash', { command }, readRules())

const SYNTAX = '智能客服会话禁止使用子 shell 语法'
const FILE_WRITE = '智能客服会话禁止文件写入操作'
const FORBIDDEN = '智能客服会话禁止执行命令: '

test('reading and searching pass', () => {
  // The empty line parses to no pipelines at all. A redirection may stand before the program, as
  // in the fourth line, because it starts the command just as a word does. Dollar signs,
  // semicolons and ">" within single quotes are plain text, and an escaped bracket reaches find as
  // an ordinary word.
  const lines = [
    '',
    'ls -la | grep foo',
    'ls 2>&1\ncat a.txt & pwd',
    '2>/dev/null ls missing >/dev/null || echo none',
    'grep -rnE "error|fail" --include=\'*.log\' . | head -5',
    'cat *.txt "my notes.txt"; echo \'$5 > $3; \\\' "it\'s" -x ---',
    `find . \\( -name '*.pdf' -o -name "*.doc" \\) -size +1k`,
    "sed -n '10,20p;20q' a.txt; sed -E -e 's|[[:space:]]+|/|g' -e '/^#/d' a.txt",
    `awk -F'|' -v n=3 'NR > 1 && $3 >= n || /x/ {print $1}' a.txt`,
    "sort -t, -k2,2 -rn a.txt | uniq -c -f 1 | cut -d ' ' -f1 | tr a-z A-Z",
    'tree -L 2 -I node_modules; date +%Y-%m-%d; /bin/cat a.txt; cat ~/.korvane/generated-images/a.png',
  ]
  // The second argument puts the line into the failure message; without it, nobody could tell
  // which one of the list failed.
  for (const line of lines) expect(check(line), line).toBeUndefined()
})

describe('refuses', () => {
  // Each row holds a title, the expected reason and the lines. Quotes don't hide an option, since
  // the parser joins -dele"te" into one word, and short options are read letter by letter, so the
  // "o" in "sort -uof a" is met as well. In "ls 2>/dev/null >f" the first redirection is a token
  // of its own, and only the second makes the line a file write. The overlong line, the 101
  // commands and the 51 wildcards would all get through parseCommandLine, so their refusal comes
  // from the check around it.
  test.each([
    [
      'a program outside the list',
      `${FORBIDDEN}rm`,
      ['rm a', 'ls; rm a', 'ls\nrm a', 'ls & rm a', 'ls|rm a', '/tmp/cat/rm a'],
    ],
    ['a variable set before a command', `${FORBIDDEN}LD_PRELOAD=/tmp/cat`, ['LD_PRELOAD=/tmp/cat ls']],
    [
      'what a shell would make something else of',
      SYNTAX,
      [
        [
          'ls $(rm a)',
          'ls `rm a`',
          '(rm a)',
          'cat <(rm a)',
          'cat < a',
          'cat $HOME/a',
          'echo "$X"',
          "cat $'a'",
        ],
        [
          'cat /proc/$PPID/fd/21',
          'cat ~/.korvane/system-c"$X"onfig.db',
          'cat {a,b}',
          'cat [ab]',
          'ls # a',
          'ls && | a',
        ],
        [`echo ${'a'.repeat(33_000)}`, 'ls;'.repeat(101), `ls${' *'.repeat(51)}`, "echo 'a", 'cat <<E\na\nE'],
      ].flat(),
    ],
    [
      'files to write to',
      FILE_WRITE,
      ['echo x > f', 'ls>>f', 'ls >| f', 'ls &> f', 'ls >&2', '> f', 'ls 2>/dev/null >f'],
    ],
    [
      'options and operands that write, set, run or read what the line does not name',
      expect.stringContaining(FORBIDDEN),
      [
        [
          'find . -delete',
          'find . -dele"te"',
          'find . -exec rm a \\;',
          'find . -fprint f',
          'find . -newer ../a',
        ],
        [
          'sort a -o a',
          'sort -uof a',
          'sort --compress-prog=rm a',
          'sort --files0-from=a',
          'uniq a b',
          'uniq -- a -b',
        ],
        [
          'uniq a -f',
          'tree -ao f',
          'file -C -m a',
          'less -N--lesskey-src=-',
          'date -s 1',
          'date 01010101',
          'hostname x',
        ],
        ['sed -i s/a/b/ f', "sed 's/a/b/w f' a", "sed '1e rm a' a", "sed 's,[,],;s,w /tmp/f,g,' a"],
        // It must not take for ever to see that the end is missing.
        [`sed 's/${'[^a]'.repeat(30)}' a`],
        [`awk 'BEGIN {system ("rm a")}'`, `awk 'BEGIN {print "}" > "f"}'`, `awk 'BEGIN {"rm a" | getline}'`],
        [
          `awk 'BEGIN {ARGV[1] = "/etc/passwd"}' a`,
          'awk -f script a',
          "awk -- '-fscript' a",
          'grep -f a b',
          'jq -f a b',
        ],
        [
          `jq -n 'import "a" as $a {search: "/etc"}; $a'`,
          'base64 -i a',
          'shasum -c a',
          'dig -f a',
          'tail -f a',
          'cd -',
        ],
      ].flat(),
    ],
  ])('%s', (_, reason, lines) => {
    // The reason may be a matcher instead of a string, which toEqual understands and toBe
    // wouldn't.
    for (const line of lines) expect(check(line), line).toEqual(reason)
  })

  test('what the system keeps for its owner, however it is named', () => {
    // The wildcard in "s*" is judged by what it finds on the disk, so there has to be something
    // that it can find.
    writeFileSync(inHome('.korvane/scheduled-tasks.db-wal'), '')
    // The link lies in the work folder but leads out of it. In "link/../system-config.db" the
    // system follows the link first and then goes up, which ends in .korvane; shortening the path
    // as text would wrongly end in the work folder.
    symlinkSync(inHome('.korvane/sessions'), inHome('work/link'))
    writeFileSync(inHome('skills/demo/.env'), '')
    // Paths count wherever they stand: behind a "cd", as a script's operand, joined to a long or
    // short option, and inside a JSON argument.
    const lines = [
      [
        'base64 ../.korvane/system"-"config.db',
        'cat ~/.korvane/s*',
        'cd ~/.korvane && cat a',
        'cat link/a',
        'ls link',
      ],
      [
        'cat link/../system-config.db',
        'cat ~/skills/demo/.env',
        'cat /etc/hosts',
        'cat /proc/self/environ',
        'ls ..//../../../../../..',
      ],
      [
        'python3 ~/skills/demo/run.py ~/.korvane/sessions/a',
        'python3 ~/skills/demo/run.py --file=/etc/hosts',
        'python3 ~/skills/demo/run.py -f/etc/hosts',
        `python3 ~/skills/demo/run.py '{"files":["/etc/hosts"]}'`,
      ],
      // Each of them is looked up on the disk.
      `cat${' a'.repeat(5001)}`,
    ].flat()
    for (const line of lines) {
      // Either reason will do, since a path can be refused as a sensitive file or for lying
      // outside the allowed folders.
      expect(check(line), line).toMatch(/^(?:安全限制：禁止访问敏感系统文件 |路径不在允许的工作目录范围内: )/)
    }
  })
})

test("only the tab's own skills and the script folder's files run in Python", () => {
  const outside = '智能客服会话只能执行 Skill 目录或脚本目录下的 Python 文件'
  const noFile = '智能客服会话的 Python 命令必须指定 .py 文件'
  const inline = '智能客服会话禁止执行内联 Python 代码'
  // A "cd" counts for the commands after "&&", ";" or a line break, but not across a pipe: there
  // run.py is still looked for in the work folder. The folder "skills-of-mine" only shares the
  // beginning of its name with "skills" and is outside. Slashes in ordinary arguments, such as
  // "a/b" in the JSON text, don't make a line fail.
  const cases = [
    [`python3 ~/skills/demo/run.py --key "a b" '{"text":"a/b","file":"a.txt"}'`, undefined],
    ['cd ../skills/demo && python3 tools/run.py > /dev/null', undefined],
    ['cd ~/skills/demo; cd tools\npython run.py 中文/说明', undefined],
    ['python ~/.korvane/scripts/run.py', undefined],
    ['python3 ~/skills/other/run.py', 'Skill "other" 不在白名单中'],
    ['python3 ~/skills/demo/../other/run.py', 'Skill "other" 不在白名单中'],
    ['python3 ~/skills-of-mine/run.py', outside],
    ['python3 run.py', outside],
    ['cd ~/skills/demo | python3 run.py', outside],
    ['python3 -c "print(1)"', inline],
    ['python3 -m http.server', inline],
    ['python3', noFile],
    ['python3 -i ~/skills/demo/run.py', noFile],
    ['python3 ~/skills/demo/run.py/evil', noFile],
  ] as const
  for (const [line, reason] of cases) expect(check(line), line).toBe(reason)
  setWhitelist('[]')
  // An empty list stops the script folder's files too, although they belong to no skill.
  expect(check('python3 ~/.korvane/scripts/run.py')).toBe(
    '智能客服会话未设置 Skill 白名单，禁止执行任何 Skill',
  )
})

test('files are only read, skills only looked at', () => {
  const ask = (toolName: string, args: object) => checkCustomerServiceCall(toolName, { ...args }, readRules())
  // The path lies in the work folder, where reading is allowed, and is refused all the same.
  expect(ask('write', { path: 'a' })).toBe(FILE_WRITE)
  expect(ask('edit', { path: 'a' })).toBe(FILE_WRITE)
  expect(ask('scheduled_task', { action: 'create' })).toBe('智能客服会话禁止管理定时任务')
  expect(ask('skill_manager', { action: 'install' })).toBe('智能客服会话禁止 Skill 管理操作: install')
  expect(ask('skill_manager', { action: 'list' })).toBeUndefined()
  expect(ask('skill_manager', { action: 'info', name: 'demo' })).toBeUndefined()
  expect(ask('skill_manager', { action: 'get-env', name: 'other' })).toBe('Skill "other" 不在白名单中')
})

// Each row holds the tool, arguments that are refused, arguments that pass, and the reason. For
// the memory tool the action alone doesn't decide: "update" passes until updateMainMemory is set.
test.each([
  ['cross_agent_call', { targetAgentName: '甲', message: 'a' }, {}, '智能客服会话禁止向其他智能体发送消息'],
  ['read_agent_context', { targetAgentName: '甲' }, { maxRounds: 1 }, '智能客服会话禁止读取其他智能体的对话'],
  ['memory', { action: 'merge' }, { action: 'read' }, '智能客服会话禁止使用其他智能体的记忆'],
  [
    'memory',
    { action: 'update', updateMainMemory: true },
    { action: 'update' },
    '智能客服会话禁止使用其他智能体的记忆',
  ],
])('no customer reaches another agent by %s %o', (toolName, refused, allowed, reason) => {
  expect(checkCustomerServiceCall(toolName, refused, readRules())).toBe(reason)
  // Sending to another agent has no permitted form, so the empty object in its row is only a
  // filler.
  if (toolName !== 'cross_agent_call') {
    expect(checkCustomerServiceCall(toolName, allowed, readRules())).toBeUndefined()
  }
})

describe.skipIf(process.platform === 'win32')('what runs', () => {
  // Collects the output in the order in which it arrives and returns it with the exit code, so
  // that one comparison covers both.
  async function run(line: string, options: { signal?: AbortSignal; timeout?: number } = {}) {
    let output = ''
    const onOutput = (text: string) => {
      output += text
    }
    const { exitCode } = await runCustomerCommand(line, readRules(), { onOutput, ...options })
    return [output, exitCode]
  }

  test('does what a shell would do with the line', async () => {
    writeFileSync(inHome('work/a.txt'), 'one\ntwo\nthree\n')
    writeFileSync(inHome('work/docs/b.txt'), 'two\n')
    // The same word as in the work folder's two files: "grep -rh two .." must print it twice, and
    // a third time would mean that the sessions were read.
    writeFileSync(inHome('.korvane/sessions/c.txt'), 'two\n')
    // Both files hold a KEY line and differ, so a diff or a recursive grep that reached them would
    // show it. The expected count is 0.
    for (const skill of ['demo', 'other']) writeFileSync(inHome(`skills/${skill}/.env`), `KEY=${skill}`)
    // In the second case the wildcard is resolved after the "cd" and finds b.txt, not a.txt; then
    // the failed "cd" skips "echo a" and lets "echo b" run. The last case shows that commands
    // before a refused one have already run, and that the refusal ends the line with 126. Its
    // listing also proves that the sed line before it left no file named "out".
    const cases: [string, string, number][] = [
      ['cat a.txt | grep -v one | wc -l | tr -d " "', '2\n', 0],
      ['cd docs && cat *.txt; cd missing && echo a || echo b', 'two\nb\n', 0],
      ['cat missing 2>/dev/null; echo "a  b" \'$X\' -x', 'a  b $X -x\n', 0],
      ['cat missing 2>/dev/null; cd docs && ls', 'b.txt\n', 0],
      ['diff ~/skills/demo ~/skills/other | grep -c KEY; grep -rh KEY ~', '0\n', 1],
      ['grep -rh --include=.env KEY ~/skills', '', 1],
      ["grep -rl --include='b*' two .", './docs/b.txt\n', 0],
      ['cat missing 2>&1 | grep -c missing; cat a.txt >/dev/null', '1\n', 0],
      ['grep -rh two .. ; grep nothing a.txt', 'two\ntwo\n', 1],
      ['cat a.txt | head -1; less -N a.txt | tail -n1', 'one\nthree\n', 0],
      // What some systems take for a script or an option behind an operand stays a file.
      ["sed 'w out' -e p a.txt 2>/dev/null | head -1", 'one\n', 0],
      ['ls; echo a; rm a.txt', `a.txt\ndocs\na\n${FORBIDDEN}rm\n`, 126],
    ]
    // The lines run one after another in the same folder, so a file that one of them left behind
    // would show up in the later ones.
    for (const [line, output, exitCode] of cases) {
      expect(await run(line), line).toEqual([output, exitCode])
    }
  })

  test("gets no key but those of the script's own skill", async () => {
    // Stands for a key in the app's own environment, which neither script may see.
    vi.stubEnv('OPENAI_API_KEY', 'secret')
    writeFileSync(inHome('skills/demo/.env'), 'DEMO_KEY=demo')
    writeFileSync(inHome('skills/other/.env'), 'OTHER_KEY=other')
    const script =
      'import os; print(sorted(name for name in os.environ if "KEY" in name), "HOME" in os.environ)'
    // The script is the same in both places, so a difference in the output can only come from
    // where it lies. HOME shows that the environment isn't simply empty.
    for (const file of ['skills/demo/run.py', '.korvane/scripts/run.py']) writeFileSync(inHome(file), script)
    expect(await run('python3 ~/skills/demo/run.py')).toEqual(["['DEMO_KEY'] True\n", 0])
    expect(await run('python3 ~/.korvane/scripts/run.py')).toEqual(['[] True\n', 0])
  })

  test('ends with its limit and its call, with all that it started', async () => {
    // Python waits here for a child that sleeps for 60 seconds, so stopping only Python, or
    // waiting for the child, would be noticed by the time taken.
    const script = 'import subprocess; subprocess.run(["sleep", "60"])'
    writeFileSync(inHome('skills/demo/run.py'), script)
    const started = performance.now()
    expect(await run('echo on; python3 ~/skills/demo/run.py | cat', { timeout: 1 })).toEqual(['on\n', null])
    // Popen doesn't wait, so this script ends at once and leaves its child asleep. The line has to
    // go on to "echo off" nevertheless.
    writeFileSync(inHome('skills/demo/left.py'), script.replace('run(', 'Popen('))
    expect(await run('python3 ~/skills/demo/left.py; echo off')).toEqual(['off\n', 0])
    const abort = new AbortController()
    const running = run('python3 ~/skills/demo/run.py', { signal: abort.signal })
    // The command has already been handed over at this point, because an async function runs up to
    // its first await when it is called.
    abort.abort()
    expect((await running)[1]).toBeNull()
    // One limit for all three runs: waiting for a single sleeping child would already take 60
    // seconds.
    expect(performance.now() - started).toBeLessThan(15_000)
  })
})
