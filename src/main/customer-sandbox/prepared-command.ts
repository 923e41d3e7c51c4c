/*
 * Turns one parsed command into a decision that holds for one folder: a refusal, a change of
 * folder, or a program with its final arguments. `cd`, `python` and `find` are read by functions
 * of their own, other names by their entry in `PROGRAMS`. File operands end in `checkPlace`, which
 * asks the boundary, while scripts are measured against the script folders and the skill
 * whitelist. Nothing is started here, but the disk is read, so the same words can give another
 * answer in another folder or at a later time.
 */
import { existsSync, readdirSync } from 'node:fs'
import path from 'node:path'
import type { Boundary } from '#main/base/boundary.ts'
import { isDirectory } from '#main/base/files.ts'
import { expandHomePath, expandUserPath, getUserHomeDir, isPathInsideBoundary } from '#main/base/paths.ts'
import { isSensitivePath } from '#main/base/sensitive-files.ts'
import { extractPathCandidate } from '#main/utils/command-scan/path-candidates.ts'
import { matchesWildcards } from '#main/utils/command-scan/wildcards.ts'
import type { WorkspaceSettings } from '#types/config.ts'
import { readArguments } from './arguments.ts'
import type { ShellCommand, ShellWord } from './command-line.ts'
import { FIND_TESTS, PROGRAMS, type Program } from './programs.ts'

export interface CustomerRules
  extends Pick<WorkspaceSettings, 'skillDirs' | 'scriptDir' | 'memoryDir' | 'sessionDir'> {
  /** Where commands start. */
  workspaceDir: string
  /**
   * Names of folders directly below a skill folder. When the list is empty, no script runs at all.
   */
  skillWhitelist: readonly string[]
  boundary: Boundary
}

export type PreparedCommand =
  | { kind: 'refused'; subject: string; reason: string }
  | { kind: 'folder'; folder: string }
  | {
      kind: 'program'
      program: string
      args: string[]
      /**
       * Whether the output of the program before it in a pipe is connected; without it that input
       * is ignored.
       */
      readsInput: boolean
      /** A script of the user's, and the skill that it may belong to. */
      script?: { skillFolder?: string }
    }

/** Reads what the words mean in this folder: the very program and arguments that will run, or why they won't. */
export function prepareCommand(
  { words: [first, ...words] }: ShellCommand,
  folder: string,
  rules: CustomerRules,
): PreparedCommand {
  const text = first?.text ?? ''
  // With an equals sign, it would set a variable.
  const name = text.includes('=') ? text : text.slice(text.lastIndexOf('/') + 1)
  if (name === 'cd') return prepareFolderChange(words, folder, rules)
  if (name === 'python' || name === 'python3') return prepareScript(name, words, folder, rules)
  if (name === 'find') return prepareFind(words, folder, rules)
  // The name was cut after its last slash, so `/opt/x/ls` is looked up, and later started, as
  // plain `ls`. Only own keys count, or `constructor` would find an inherited member.
  const program = Object.hasOwn(PROGRAMS, name) ? PROGRAMS[name] : undefined
  return program ? prepareProgram(name, program, words, folder, rules) : refuseCommand(name)
}

function refuse(subject: string, reason: string): PreparedCommand & { kind: 'refused' } {
  return { kind: 'refused', subject, reason }
}

function refuseCommand(name: string, detail = ''): PreparedCommand & { kind: 'refused' } {
  return refuse(`bash: ${name}`, `智能客服会话禁止执行命令: ${name}${detail && ` ${detail}`}`)
}

function prepareProgram(
  name: string,
  program: Program,
  words: ShellWord[],
  folder: string,
  rules: CustomerRules,
): PreparedCommand {
  const read = readArguments(words, program)
  if ('refused' in read) return refuseCommand(name, read.refused)
  const options = program.insteadOf ? [] : read.options
  // Scripts go before the files. Where the program has an option for them, each gets its own `-e`,
  // so that a pattern with a leading dash isn't read as an option.
  const args = [
    ...options,
    ...read.scripts.flatMap((script) => (program.script?.option ? ['-e', script] : [script])),
  ]

  if (program.operands.kind === 'text') {
    const { isAllowed, least = 0 } = program.operands
    const texts = read.operands.map(({ text }) => text)
    const refused = texts.find((text) => !isAllowed(text))
    // The comparison is with `undefined` because the refused text can be empty, as in `date ''`.
    if (refused !== undefined || texts.length < least) return refuseCommand(name, refused)
    return {
      kind: 'program',
      program: name,
      args: [...args, ...texts],
      readsInput: program.readsInput === true,
    }
  }

  const files: string[] = []
  for (const operand of read.operands) {
    const found = readFiles(operand, folder, rules)
    if (!Array.isArray(found)) return found
    files.push(...found)
  }
  // Counted after wildcards are filled in: `uniq *.txt` passes with one match and is refused with
  // two.
  if (files.length > (program.operands.most ?? Infinity)) return refuseCommand(name, files.at(-1))
  const isRecursive = name === 'grep' && options.some((option) => option === '-r' || option === '--recursive')
  if (files.length === 0 && (program.operands.defaultsToFolder || isRecursive)) {
    // Without a name the program would take the current folder by itself, so that folder is
    // checked and then named outright.
    const refusal = checkPlace('.', folder, rules)
    if (refusal) return refusal
    files.push('.')
  }
  if (isRecursive) args.push(...listHiddenNames(rules))
  // Of two folders it compares the files.
  if (name === 'diff') args.unshift('--exclude=.env')
  return { kind: 'program', program: program.insteadOf ?? name, args: [...args, ...files], readsInput: true }
}

/** A search of a whole folder would find what can't be named. They come last: of two that fit a file, the last holds. */
function listHiddenNames({ memoryDir, sessionDir }: CustomerRules): string[] {
  // Folders below `.korvane` are covered by that name already. Others go by their last part, as
  // grep compares bare names: `/data/memory` gives `--exclude-dir=memory`.
  const folders = [memoryDir, sessionDir].filter((folder) => !folder.includes('.korvane'))
  const names = ['.korvane', ...folders.map((folder) => path.basename(folder))]
  return [
    ...names.map((name) => `--exclude-dir=${name}`),
    '--exclude=.env',
    '--exclude=*.db',
    '--exclude=*.db-*',
  ]
}

function prepareFind(words: ShellWord[], folder: string, rules: CustomerRules): PreparedCommand {
  // Places end at the first word that starts with `-`, `(` or `!`: `find src -name x` has the
  // place `src` and the tests `-name` and `x`.
  const firstTest = words.findIndex(({ text }) => /^[-(!]/.test(text))
  const places = firstTest < 0 ? words : words.slice(0, firstTest)
  const tests = firstTest < 0 ? [] : words.slice(firstTest).map(({ text }) => text)
  for (let index = 0; index < tests.length; index++) {
    const test = tests[index] ?? ''
    if (/^[()!,]$/.test(test)) continue
    const name = test.startsWith('-') ? test.slice(1) : ''
    // A word without a dash where a test is due has become an empty name, which no entry matches,
    // so it is refused too.
    if (!Object.hasOwn(FIND_TESTS, name)) return refuseCommand('find', test)
    // Values are skipped unread, as `find` takes them whatever they look like: at `-maxdepth 2
    // -name x` the index goes from 0 to 1, and the loop moves on to `-name`. The counts must agree
    // with those of `find`, or a test could pass as a value.
    index += FIND_TESTS[name] ?? 0
  }
  const files: string[] = []
  for (const place of places.length > 0 ? places : [CURRENT_FOLDER]) {
    const found = readFiles(place, folder, rules)
    if (!Array.isArray(found)) return found
    files.push(...found)
  }
  return { kind: 'program', program: 'find', args: [...files, ...tests], readsInput: false }
}

const CURRENT_FOLDER: ShellWord = { text: '.', hasWildcard: false, isInHome: false }

/** The files that a word names, each written so that no program takes it for an option or an assignment. */
function readFiles(
  word: ShellWord,
  folder: string,
  rules: CustomerRules,
): string[] | (PreparedCommand & { kind: 'refused' }) {
  const text = word.isInHome ? expandHomePath(word.text) : word.text
  // This stands for the program's input, not for a file, so there is no place to check.
  if (text === '-') return ['-']
  // There it is an option, `/o` of `sort` names a file to write.
  if (process.platform === 'win32' && text.startsWith('/')) return refuseCommand(text)
  // `..` behind a linked folder leads to the parent of the folder that the link names, not to where it seems to lead.
  const place = /(?:^|\/)\.\.(?:\/|$)/.test(text) ? path.resolve(folder, text) : text
  // No shell will fill in wildcards later, so it happens here, and each match is checked under its
  // own name.
  const files = word.hasWildcard ? findMatches(place, folder, rules) : [place]
  for (const file of files) {
    const refusal = checkPlace(file, folder, rules)
    if (refusal) return refusal
  }
  // Only the part before the first slash matters: `a=b` becomes `./a=b`, while `src/a-b` stays.
  return files.map((file) => (/^[^/]*[-=]/.test(file) ? `./${file}` : file))
}

/** Wildcards may stand in the last part only. Without a match the word stays as it is. */
function findMatches(pattern: string, folder: string, rules: CustomerRules): string[] {
  const start = pattern.lastIndexOf('/') + 1
  const place = path.resolve(folder, pattern.slice(0, start))
  // A folder out of bounds is not listed. The bare pattern goes back, and `readFiles` checks it
  // like any other name.
  if (checkPlace(place, folder, rules) || !isDirectory(place)) return [pattern]
  const names = readdirSync(place).filter((name) => matchesWildcards(pattern.slice(start), name))
  return names.length > 0 ? names.sort().map((name) => pattern.slice(0, start) + name) : [pattern]
}

function checkPlace(target: string, folder: string, { boundary }: CustomerRules) {
  const resolved = path.resolve(folder, target)
  // The boundary from `readCustomerRules` counts these calls and refuses once its limit is passed,
  // so every additional check, also one for a wildcard match, uses up some of it.
  if (boundary.allows(resolved)) return undefined
  return isSensitivePath(resolved)
    ? refuse('bash: 敏感文件', `安全限制：禁止访问敏感系统文件 ${target}`)
    : refuse('bash: 目录外的路径', `路径不在允许的工作目录范围内: ${target}`)
}

function prepareFolderChange(
  [target, ...rest]: ShellWord[],
  folder: string,
  rules: CustomerRules,
): PreparedCommand {
  if (rest.length > 0 || target?.text.startsWith('-')) return refuseCommand('cd', target?.text)
  const text = target?.isInHome ? expandHomePath(target.text) : target?.text
  // A bare `cd` means the home folder, which has to pass the same check. Whether the folder exists
  // is left to `runCustomerCommand`.
  const next = path.resolve(folder, text ?? getUserHomeDir())
  const holdsScripts = findScriptFolder(next, rules) !== undefined
  // Script folders may be entered even where the boundary says no, so that scripts can be started
  // from there. Files named from inside still go through `checkPlace`.
  return (holdsScripts ? undefined : checkPlace(next, folder, rules)) ?? { kind: 'folder', folder: next }
}

function findScriptFolder(target: string, { skillDirs, scriptDir }: CustomerRules): string | undefined {
  const holdsTarget = (candidate: string) => isPathInsideBoundary(target, candidate)
  // Skill folders come first: if the script folder encloses one, the skill folder is answered, and
  // `prepareScript` still asks for the whitelist.
  return [...skillDirs, scriptDir].filter(Boolean).map(expandUserPath).find(holdsTarget)
}

function prepareScript(
  name: string,
  [script, ...args]: ShellWord[],
  folder: string,
  rules: CustomerRules,
): PreparedCommand {
  if (/^-[cm]/.test(script?.text ?? '') || args.some(({ text }) => text === '-c' || text === '-m')) {
    return refuse('python: 内联代码', '智能客服会话禁止执行内联 Python 代码')
  }
  if (!script || script.text.startsWith('-') || !script.text.endsWith('.py')) {
    return refuse('python: 未指定 .py 文件', '智能客服会话的 Python 命令必须指定 .py 文件')
  }
  // `..` is resolved before the folder is looked up, and this same absolute path is what Python
  // gets.
  const file = path.resolve(folder, script.isInHome ? expandHomePath(script.text) : script.text)
  const scriptFolder = findScriptFolder(file, rules)
  if (scriptFolder === undefined) {
    return refuse('python: 目录外的脚本', '智能客服会话只能执行 Skill 目录或脚本目录下的 Python 文件')
  }
  // This also stops scripts from the script folder, which have no skill name to look up.
  if (rules.skillWhitelist.length === 0) {
    return refuse('python: 未设置 Skill 白名单', '智能客服会话未设置 Skill 白名单，禁止执行任何 Skill')
  }
  const isSkill = rules.skillDirs.some((skillDir) => expandUserPath(skillDir) === scriptFolder)
  // With the skill folder `/s`, the script `/s/pdf/run.py` belongs to the skill `pdf`.
  const skill = isSkill ? (path.relative(scriptFolder, file).split(path.sep)[0] ?? '') : undefined
  if (skill !== undefined && !rules.skillWhitelist.includes(skill)) {
    return refuse(`Skill: ${skill}`, `Skill "${skill}" 不在白名单中`)
  }
  for (const { text } of args) {
    const refusal = checkScriptArgument(text, folder, rules)
    if (refusal) return refusal
  }
  // `script` is set for both kinds, as `createEnvironment` passes the home folder on because of
  // it. Only `skillFolder` brings in the variables of a skill.
  return {
    kind: 'program',
    program: name,
    args: [file, ...args.map(({ text, isInHome }) => (isInHome ? expandHomePath(text) : text))],
    readsInput: true,
    script: skill === undefined ? {} : { skillFolder: path.join(scriptFolder, skill) },
  }
}

/** A script takes any text, but gets no file that the customer may not see. */
function checkScriptArgument(text: string, folder: string, rules: CustomerRules) {
  // Takes off an option that is glued to its value: `--out=../x` leaves `../x`, and `-o/tmp/x`
  // leaves `/tmp/x`.
  const value = text.replace(/^--?[\w-]+=|^-\w(?=[./~])/, '')
  for (const part of [value, ...readJsonTexts(value)]) {
    const candidate = extractPathCandidate(part, process.platform, {})
    // A word that doesn't look like a path still counts as one if something of that name exists in
    // the folder. An empty text is left out, as it would resolve to the folder itself.
    const names = candidate ?? (part && existsSync(path.resolve(folder, part)) ? part : undefined)
    const refusal = names === undefined ? undefined : checkPlace(expandHomePath(names), folder, rules)
    if (refusal) return refusal
  }
  return undefined
}

function readJsonTexts(json: string): string[] {
  const texts: string[] = []
  try {
    // The callback sees values at any depth, so `{"a":["/tmp/x"]}` yields `/tmp/x`. It runs only
    // after the whole text has parsed, so broken JSON yields nothing.
    JSON.parse(json, (_name, value) => {
      if (typeof value === 'string') texts.push(value)
      return value
    })
  } catch {
    // Most arguments are plain texts.
  }
  return texts
}
