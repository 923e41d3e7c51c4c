import { SystemConfigStore } from '#main/database/system-config-store.ts'

// Catches mistakes, not attacks: commands that would wait for ever for a user, and those that destroy a system.

const EDITORS = ['vim', 'vi', 'nano', 'emacs']
const PAGERS = ['less', 'more']
const MONITORS = ['top', 'htop']

/** What to do instead, by the command's name. */
const SUGGESTIONS = new Map([
  ...EDITORS.map((name) => [name, '使用文件工具读写文件，或使用 `cat`、`echo` 等非交互式命令'] as const),
  ...PAGERS.map((name) => [name, '使用 `cat` 或 `head`/`tail` 查看文件内容'] as const),
  ...MONITORS.map((name) => [name, '使用 `ps aux` 查看进程列表'] as const),
  ['ssh', '使用 `ssh host "command"` 执行远程命令，或添加 `-o BatchMode=yes` 避免交互'],
  ['telnet', 'Telnet 连接需要交互式操作，AI Agent 无法执行'],
  ['ftp', 'FTP 连接需要交互式操作，AI Agent 无法执行'],
  ['mysql', '使用 `mysql -e "SQL"` 执行 SQL 语句'],
  ['psql', '使用 `psql -c "SQL"` 执行 SQL 语句'],
  ['python', '使用 `python script.py` 执行脚本，或使用 `python -c "code"` 执行代码'],
  ['node', '使用 `node script.js` 执行脚本'],
  ['irb', '使用非交互式命令替代'],
  ['ipython', '使用非交互式命令替代'],
])

/** Looks at the first word of the line alone. */
export function isBlockingInteractiveCommand(command: string): boolean {
  const { name, args } = readFirstCommand(command)
  if (EDITORS.includes(name)) return !/^(?:--help|--version|-h)/.test(args)
  if (name === 'ssh') return !/"[^"]*"|'[^']*'|BatchMode=yes/.test(args)
  if ([...PAGERS, ...MONITORS, 'telnet', 'ftp'].includes(name)) return true
  return SUGGESTIONS.has(name) && !args
}

export function getBlockingCommandSuggestion(command: string): string {
  const suggestion = SUGGESTIONS.get(readFirstCommand(command).name)
  return `命令被拦截：\`${command}\` 是交互式命令，会阻塞等待用户输入。\n\n建议：${suggestion}`
}

function readFirstCommand(command: string): { name: string; args: string } {
  const line = command.trim()
  const [program = ''] = line.split(/\s/, 1)
  return { name: program.slice(program.lastIndexOf('/') + 1), args: line.slice(program.length).trim() }
}

/** In lower case. Found within longer words as well. */
const DANGEROUS_COMMANDS = [
  'rm -rf .',
  'mkfs',
  'shutdown -h',
  'shutdown -r',
  'shutdown -p',
  'shutdown /s',
  'shutdown /r',
  'reboot',
  'halt',
  'poweroff',
  'init 0',
  'init 6',
  'diskpart',
  'bcdedit',
  // Programs that start themselves again and again.
  ':(){ :|:& };:',
  '%0|%0',
]

const DANGEROUS_PATTERNS = [
  /rm\s+-rf\s+[/~*]/,
  /dd\s+if=\/dev\/(?:zero|random)/,
  />\s*\/dev\/[sh]d[a-z]/,
  /r(?:d|mdir)\s+\/s\s+\/q\s+[a-z]:\\/,
  /format\s+[a-z]:/,
  /reg\s+delete\s+hk(?:lm|cu|cr|u|cc)/,
  /cipher\s+\/w:/,
]

/** The rest of the line is looked at by itself: one pattern for both would take for ever on some lines. */
const WINDOWS_DELETION = /del\s+\/[fs](.*)/g
const WHOLE_DRIVE = /[a-z]:\\|%\w+%/

export function isDangerousCommand(command: string): boolean {
  const line = command.trim().toLowerCase()
  return (
    DANGEROUS_COMMANDS.some((text) => line.includes(text)) ||
    DANGEROUS_PATTERNS.some((pattern) => pattern.test(line)) ||
    [...line.matchAll(WINDOWS_DELETION)].some(([, rest = '']) => WHOLE_DRIVE.test(rest))
  )
}

/** Linux starts no program with a longer argument. */
const MAX_COMMAND_BYTES = 128 * 1024 - 1

/** Fails with a text that tells the model why the command doesn't run. */
export function assertCommandMayRun(command: string): void {
  if (Buffer.byteLength(command) > MAX_COMMAND_BYTES) {
    throw new Error('命令过长，无法执行。请先用 write 把内容写入文件，再在命令中使用该文件')
  }
  if (isBlockingInteractiveCommand(command)) throw new Error(getBlockingCommandSuggestion(command))
  if (!isDangerousCommand(command)) return
  const isEnglish = SystemConfigStore.getInstance().getAppSetting('language') === 'en'
  throw new Error(`${isEnglish ? 'Dangerous command blocked' : '危险命令被拦截'}: ${command}`)
}
