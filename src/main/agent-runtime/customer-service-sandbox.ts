import { accessSync, constants, existsSync } from 'node:fs'
import path from 'node:path'
import { isDirectory } from '#main/base/files.ts'
import { expandUserPath, getUserHomeDir, isPathInsideBoundary } from '#main/base/paths.ts'
import { SENSITIVE_FILE_PATTERNS } from '#main/utils/path-security.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { WorkspaceSettings } from '#types/config.ts'
import { BASH_WHITELIST, findForbiddenArgument } from './customer-service-commands.ts'
import { parseShellCommands, removeVariables, type ShellCommand, type ShellWord } from './shell-commands.ts'

const logger = createLogger('SmartKf沙箱')

const SKILL_MANAGER_ACTIONS = ['list', 'info', 'get-env']

const DATABASE_FILES = [...SENSITIVE_FILE_PATTERNS, 'scheduled-tasks.db-wal']

export interface CustomerServiceRules extends Pick<WorkspaceSettings, 'skillDirs' | 'scriptDir'> {
  /** Where commands start. */
  workspaceDir: string
  skillWhitelist: readonly string[]
  platform: NodeJS.Platform
}

/**
 * Decides about a tool call in a tab that outside customers drive: no file is written, and only harmless commands and
 * the scripts of the tab's own skills run. Answers why a call is refused.
 */
export function checkCustomerServiceCall(
  toolName: string,
  args: Record<string, unknown>,
  rules: CustomerServiceRules,
): string | undefined {
  switch (toolName) {
    case 'write':
    case 'edit':
      return refuse(toolName, '智能客服会话禁止文件写入操作')
    case 'bash':
      return checkCommandLine(String(args.command ?? ''), rules)
    case 'skill_manager': {
      const action = String(args.action ?? '')
      if (SKILL_MANAGER_ACTIONS.includes(action)) return undefined
      return refuse(`skill_manager: ${action}`, `智能客服会话禁止 Skill 管理操作: ${action}`)
    }
    default:
      return undefined
  }
}

function checkCommandLine(line: string, rules: CustomerServiceRules): string | undefined {
  const isWindows = rules.platform === 'win32'
  const commands = parseShellCommands(isWindows ? line.replaceAll('\\', '/') : line)
  if (!commands || (isWindows && !isPlainForWindows(line, commands))) {
    return refuse('bash: 子 shell 语法', '智能客服会话禁止使用子 shell 语法')
  }
  for (const [command, folders] of trackFolders(commands, rules.workspaceDir)) {
    const refusal = checkCommand(command, folders, rules)
    if (refusal) return refusal
  }
  return undefined
}

/** The Windows interpreter has other quotes and escapes, and takes a slash in a command for an option. */
function isPlainForWindows(line: string, commands: ShellCommand[]): boolean {
  const isPlain = ({ words }: ShellCommand) =>
    !words[0]?.text.includes('/') &&
    !words.some(({ text }) => /[&|<>\n]/.test(text)) &&
    !(words[0]?.text === 'sort' && words.some(({ text }) => /^\/o/i.test(text)))
  return !/[%^]/.test(line) && commands.every(isPlain)
}

function checkCommand(
  { words: [first, ...args], inputs, writesFile }: ShellCommand,
  folders: Folder[],
  rules: CustomerServiceRules,
): string | undefined {
  if (writesFile) return refuse('bash: 重定向', '智能客服会话禁止文件写入操作')
  if (!first) return undefined

  // A word that the shell expands, or that sets a variable, may hide the command that really runs.
  const isName = first.isPlain && !first.text.includes('=')
  const name = isName ? first.text.slice(first.text.lastIndexOf('/') + 1) : first.text
  if (!isName || !BASH_WHITELIST.includes(name)) return refuseCommand(name)
  const database = [...args, ...inputs].find((word) =>
    folders.some((folder) => mayNameDatabase(word, folder)),
  )
  if (database) return refuse(`bash: ${name}`, `安全限制：禁止访问敏感系统文件 ${database.text}`)
  if (name === 'python' || name === 'python3') return checkPython(args, folders, rules)
  const argument = findForbiddenArgument(name, args)
  return argument === undefined ? undefined : refuseCommand(name, ` ${argument}`)
}

/** Quotes, variables and wildcards hide a name from the search of the whole text that every tab's commands pass. */
function mayNameDatabase({ text, hasWildcard }: ShellWord, folder: Folder): boolean {
  const target = removeVariables(text).toLowerCase()
  if (DATABASE_FILES.some((file) => target.includes(file))) return true

  const name = target.slice(target.lastIndexOf('/') + 1)
  const start = name.split(/[*?[]/, 1)[0] ?? ''
  const end = name.split(/[*?\]]/).at(-1) ?? ''
  const isMatch = (file: string) => file.startsWith(start) && file.endsWith(end)
  if (!hasWildcard || !DATABASE_FILES.some(isMatch)) return false

  const place = text.slice(0, text.lastIndexOf('/') + 1)
  const isKnown = !/[$*?[]|^~[^/]/.test(place) && (folder !== undefined || /^[~/]/.test(place))
  if (!isKnown) return true
  // Not normalised: `..` behind a linked folder leads to the parent of the folder that the link names.
  const fullPlace = /^[~/]/.test(place) ? place.replace(/^~/, getUserHomeDir) : `${folder}/${place}`
  return (
    /\/(?:proc|dev)\//.test(fullPlace) || DATABASE_FILES.some((file) => existsSync(`${fullPlace}/${file}`))
  )
}

function refuseCommand(name: string, detail = ''): string {
  return refuse(`bash: ${name}`, `智能客服会话禁止执行命令: ${name}${detail}`)
}

/** Undefined where it can't be told. */
type Folder = string | undefined

const MAX_FOLDERS = 10

/** Each command with the folders in which the shell may stand when it starts. */
function* trackFolders(
  commands: readonly ShellCommand[],
  workspaceDir: string,
): Generator<[ShellCommand, Folder[]]> {
  let atListStart = new Set<Folder>([workspaceDir])
  let folders = atListStart
  let afterSuccess = atListStart
  let afterFailure = new Set<Folder>()
  let before: ShellCommand['separator'] = ';'
  for (const command of commands) {
    if (before === '&&') {
      folders = afterSuccess
      afterSuccess = new Set()
    } else if (before === '||') {
      folders = afterFailure
      afterFailure = new Set()
    } else if (before !== '|') {
      // What runs in the background changes only its own folder.
      if (before === ';') atListStart = new Set([...afterSuccess, ...afterFailure])
      folders = atListStart
      afterSuccess = new Set()
      afterFailure = new Set()
    }
    yield [command, folders.size > 0 ? [...folders] : [undefined]]

    // Each command of a pipeline changes only its own folder, too.
    const isAlone = before !== '|' && command.separator !== '|'
    const isChange = isAlone && command.words[0]?.text === 'cd'
    const moved = isChange ? changeFolder(folders, command.words) : folders
    afterSuccess = new Set([...afterSuccess, ...moved])
    if (!isChange || ![...moved].every(canEnter)) afterFailure = new Set([...afterFailure, ...folders])
    before = command.separator
  }
}

function changeFolder(folders: Set<Folder>, [, target, ...rest]: readonly ShellWord[]): Set<Folder> {
  if (!target) return new Set([getUserHomeDir()])
  // Each `cd` that may fail adds a folder, and a line may hold thousands.
  const isKnown = target.isPlain && !target.text.startsWith('-') && rest.length === 0
  if (!isKnown || folders.size > MAX_FOLDERS) return new Set([undefined])
  return new Set([...folders].map((folder) => resolveFrom(folder, target.text)))
}

function canEnter(folder: Folder): boolean {
  if (folder === undefined || !isDirectory(folder)) return false
  try {
    accessSync(folder, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function resolveFrom(folder: Folder, target: string): Folder {
  if (target.startsWith('~') || path.isAbsolute(target)) return expandUserPath(target)
  return folder === undefined ? undefined : path.resolve(folder, target)
}

function checkPython(
  args: readonly ShellWord[],
  folders: Folder[],
  rules: CustomerServiceRules,
): string | undefined {
  const script = args[0]
  if (/^-[cm]/.test(script?.text ?? '') || args.some(({ text }) => text === '-c' || text === '-m')) {
    return refuse('python: 内联代码', '智能客服会话禁止执行内联 Python 代码')
  }
  if (!script?.isPlain || script.text.startsWith('-') || !script.text.endsWith('.py')) {
    return refuse('python: 未指定 .py 文件', '智能客服会话的 Python 命令必须指定 .py 文件')
  }
  for (const folder of folders) {
    const refusal = checkScript(resolveFrom(folder, script.text), rules)
    if (refusal) return refusal
  }
  return undefined
}

function checkScript(
  script: Folder,
  { skillDirs, scriptDir, skillWhitelist }: CustomerServiceRules,
): string | undefined {
  const holdsScript = (folder: string) =>
    script !== undefined && isPathInsideBoundary(script, expandUserPath(folder))
  const skillDir = skillDirs.find(holdsScript)
  if (script === undefined || (!skillDir && !(scriptDir && holdsScript(scriptDir)))) {
    return refuse('python: 目录外的脚本', '智能客服会话只能执行 Skill 目录或脚本目录下的 Python 文件')
  }
  if (skillWhitelist.length === 0) {
    return refuse('python: 未设置 Skill 白名单', '智能客服会话未设置 Skill 白名单，禁止执行任何 Skill')
  }
  if (!skillDir) return undefined
  const skill = path.relative(expandUserPath(skillDir), script).split(path.sep)[0] ?? ''
  return skillWhitelist.includes(skill)
    ? undefined
    : refuse(`Skill: ${skill}`, `Skill "${skill}" 不在白名单中`)
}

function refuse(subject: string, reason: string): string {
  logger.warn(`🚫 拦截 ${subject}`)
  return reason
}
