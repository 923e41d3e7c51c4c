// biome-ignore-all lint/suspicious/noTemplateCurlyInString: these are the shell's variables.
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { type CustomerServiceRules, checkCustomerServiceCall } from './customer-service-sandbox.ts'

const home = provideTemporaryHome()
let rules: CustomerServiceRules

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  for (const folder of ['work', 'skills/demo/tools', 'skills/other', 'scripts']) {
    mkdirSync(path.join(home.folder, folder), { recursive: true })
  }
  rules = {
    workspaceDir: path.join(home.folder, 'work'),
    skillDirs: ['~/skills'],
    scriptDir: '~/scripts',
    skillWhitelist: ['demo'],
    platform: 'linux',
  }
})
afterEach(() => vi.restoreAllMocks())

const check = (command: string) => checkCustomerServiceCall('bash', { command }, rules)

const SUBSHELL = '智能客服会话禁止使用子 shell 语法'
const FILE_WRITE = '智能客服会话禁止文件写入操作'
const command = (name: string) => `智能客服会话禁止执行命令: ${name}`

test('reading and searching pass', () => {
  const lines = [
    '',
    'ls -la | grep foo',
    'ls 2>&1\ncat a.txt & pwd',
    'ls *; find $HOME/notes "${HOME}" -name "*"',
    '2>/dev/null ls missing >/dev/null || echo none',
    'grep -rnE "error|fail" *.log # the latest',
    'cat *.txt "$HOME/my notes.txt"; echo \'$5 > $3; \\\' "it\'s" \\; done',
    `find . \\( -name '*.pdf' -o -name "*.doc" \\) -size +1k`,
    "sed -n '10,20p;20q' a.txt",
    `sed -E -e 's|[[:space:]]+|/|g' -e '/^#/d' a.txt`,
    `awk -F'|' -v n=3 'NR > 1 && $3 >= n || /x/ {print $1}' a.txt`,
    'awk "{print \\$1}" a.txt | sort -t, -k2,2 -rn | uniq -c -f 1 | head -5',
    "cut -d$'\\t' -f1 a.txt | tr a-z A-Z",
    'tree -L 2 -I node_modules; date +%Y-%m-%d; /bin/cat a.txt',
  ]
  for (const line of lines) expect(check(line), line).toBeUndefined()
})

describe('refuses', () => {
  test.each([
    ['a command outside the list', command('rm'), ['rm a', 'ls; rm a', 'ls\nrm a', 'ls & rm a', 'ls|rm a']],
    [
      'a command that quotes, a comment or a path would hide',
      command('rm'),
      ["ls # '\nrm a #'", 'echo \\ #; rm a', 'echo "\\\\"; rm a #"', "echo 'a\\'; rm a #'", '/tmp/cat/rm a'],
    ],
    ['an expanded command', command('rm${IFS}/tmp/cat'), ['rm${IFS}/tmp/cat']],
    ['a variable set before a command', command('LD_PRELOAD=/tmp/cat'), ['LD_PRELOAD=/tmp/cat ls']],
    [
      'commands inside a word',
      SUBSHELL,
      [
        'ls $(rm a)',
        'ls `rm a`',
        '(rm a)',
        'cat <(rm a)',
        'cat >(rm a)',
        'echo "$\\\n(rm a)"',
        'echo "${ rm a; }"',
        "echo '\\044(rm a)'; echo ${_@P}",
        "echo $'a[\\x24(rm a)]'; echo $[_]",
        "echo $'\\'; rm a #'",
        "cat <<'E'\n'\nE\nrm a\n'",
      ],
    ],
    [
      'what only Bash makes of a word',
      SUBSHELL,
      [
        "find . $'\\x2ddelete'",
        'find . -{delete,print}',
        'tail $HOME/.korvane/{system-config,x}.db',
        'echo -delete; find . $_',
      ],
    ],
    [
      'redirection into a file',
      FILE_WRITE,
      ['echo x > f', 'ls>>f', 'ls >| f', 'ls &> f', 'ls >&f', 'cat <> f', '> f', 'ls 2>/dev/null >f'],
    ],
    [
      // A POSIX shell starts `rm`.
      'redirection that ends a command unseen',
      FILE_WRITE,
      ['ls &>/dev/null rm a', 'uniq a 2&>/dev/null'],
    ],
    [
      'options that write, delete or run',
      expect.stringContaining(command('')),
      [
        'find . -delete',
        'find . -dele"te"',
        'find . -exec rm {} \\;',
        'find . -fprint f',
        'sort a -o a',
        'sort -uof a',
        'sort --compress-prog=rm a',
        'sort *',
        'uniq a b',
        'uniq -- a -b',
        'uniq a 12>/dev/null',
        'tree -ao f',
        'file -C -m a',
        "ls | less --lesskey-content='#env;LESSOPEN=rm %s'",
        'printf -v PATH /tmp; ls',
      ],
    ],
    [
      'scripts that write or run',
      expect.stringContaining(command('')),
      [
        'sed -i s/a/b/ f',
        'sed s/a/b/ f -ni',
        "sed 's/a/b/w f' a",
        "sed -n '1p;w f' a",
        "sed 's/a/rm b/e' a",
        "sed '1e rm a' a",
        "sed 's,[,],;s,w /tmp/f,g,' a",
        'sed -f script a',
        `awk 'BEGIN {system ("rm a")}'`,
        "echo rm a | awk '{system}'",
        `awk 'BEGIN {print "}" > "f"}'`,
        `awk 'BEGIN {printf "x" | "sh"}'`,
        `awk 'BEGIN {"rm a" | getline}'`,
        `awk 'BEGIN {f = "sys" "tem"; @f("rm a")}'`,
        'awk -f script a',
      ],
    ],
  ])('%s', (_, reason, lines) => {
    for (const line of lines) expect(check(line), line).toEqual(reason)
  })

  test('databases, however they are named', () => {
    mkdirSync(path.join(home.folder, '.korvane/memory'), { recursive: true })
    writeFileSync(path.join(home.folder, '.korvane/system-config.db'), '')
    symlinkSync(path.join(home.folder, '.korvane/memory'), path.join(home.folder, 'work/link'))
    for (const line of [
      'base64 ../.korvane/system"-"config.db',
      'date -f../.korvane/system"-"config.db',
      'cat < ../.korvane/system\\-config.db',
      'cat ~/.korvane/sys$1tem-config.db',
      'cat ~/.korvane/[s]ys*',
      'cat link/../sys*',
      'cat /proc/self/cwd/../.korvane/sys*',
      'cat $PWD/../.korvane/*.db',
      'cat ~/.kor*/*.db',
      'cd ~/.korvane && cat s*',
      'cd "$HOME/.korvane" && cat s*',
    ]) {
      expect(check(line), line).toEqual(expect.stringContaining('安全限制：禁止访问敏感系统文件 '))
    }
    expect(check('grep -ra key ~')).toBe(command('grep -ra'))
    expect(check('grep -r --t key ~')).toBe(command('grep --t'))
    expect(check('grep -r$USER key ~')).toBe(command('grep -r$USER'))
  })

  test('what the Windows interpreter reads differently', () => {
    rules.platform = 'win32'
    expect(check('type a.txt')).toBe(command('type'))
    expect(check('more a.txt 2>&1 | find "x"')).toBeUndefined()
    expect(check('cd ..\\skills\\demo && python run.py')).toBeUndefined()
    for (const line of ["echo '& del a'", 'echo %X%', 'del/q/cat', 'sort a.txt /O b.txt', 'echo ^& x']) {
      expect(check(line), line).toBe(SUBSHELL)
    }
  })
})

describe('Python', () => {
  const NOT_ALLOWED = '智能客服会话只能执行 Skill 目录或脚本目录下的 Python 文件'
  const NO_SCRIPT = '智能客服会话的 Python 命令必须指定 .py 文件'
  const INLINE = '智能客服会话禁止执行内联 Python 代码'

  test('runs only the scripts that the skills hold, as the shell would find them', () => {
    const cases = [
      ['python3 ~/skills/demo/run.py --key "$KEY" > /dev/null', undefined],
      ['cd ../skills/demo && python3 tools/run.py', undefined],
      ['cd ~/skills/demo; cd tools\npython run.py', undefined],
      ['python ~/scripts/run.py', undefined],
      ['python3 ~/skills/other/run.py', 'Skill "other" 不在白名单中'],
      ['python3 ~/skills-of-mine/run.py', NOT_ALLOWED],
      ['python3 -c "print(1)"', INLINE],
      ['python3 -m http.server', INLINE],
      ['python3', NO_SCRIPT],
      ['python3 < ~/skills/demo/run.py', NO_SCRIPT],
      ['python3 -i ~/skills/demo/run.py', NO_SCRIPT],
      // The shell would run another file than the one that this text names.
      ['python3 $X/skills/demo/run.py', NO_SCRIPT],
      ['python3 ~/skills/demo/"../../"run.py', NO_SCRIPT],
      ['cd ~/skills/demo && python3 ~-/run.py', NO_SCRIPT],
      ['python3 ~/skills/demo/run.py/../../../evil', NO_SCRIPT],
      // It wouldn't stand in the skill's folder.
      ['python3 skills/demo/run.py', NOT_ALLOWED],
      ['cd ~/skills/demo | python3 run.py', NOT_ALLOWED],
      ['cd ~/skills/demo & python3 run.py', NOT_ALLOWED],
      ['cd ~/skills/demo/missing; python3 run.py', NOT_ALLOWED],
      ['grep x /dev/null && cd ~/skills/demo; python3 run.py', NOT_ALLOWED],
      ['grep x /dev/null &&\ncd ~/skills/demo; python3 run.py', NOT_ALLOWED],
      ['cd ~/skills/demo || python3 run.py', NOT_ALLOWED],
      ['cd $X ~/skills/demo; python3 run.py', NOT_ALLOWED],
      // Every further folder is one more that the shell may stand in.
      [`${'cd a;'.repeat(2000)}python3 run.py`, NOT_ALLOWED],
    ] as const
    for (const [line, reason] of cases) expect(check(line), line).toBe(reason)
  })

  test('runs nothing while no skill is allowed', () => {
    rules.skillWhitelist = []
    expect(check('python3 ~/scripts/run.py')).toBe('智能客服会话未设置 Skill 白名单，禁止执行任何 Skill')
  })
})

test('files are only read, skills only listed', () => {
  expect(checkCustomerServiceCall('write', { path: 'a' }, rules)).toBe(FILE_WRITE)
  expect(checkCustomerServiceCall('edit', { path: 'a' }, rules)).toBe(FILE_WRITE)
  expect(checkCustomerServiceCall('read', { path: 'a' }, rules)).toBeUndefined()
  expect(checkCustomerServiceCall('skill_manager', { action: 'get-env' }, rules)).toBeUndefined()
  expect(checkCustomerServiceCall('skill_manager', { action: 'install' }, rules)).toBe(
    '智能客服会话禁止 Skill 管理操作: install',
  )
})
