import type { ShellWord } from './shell-commands.ts'

/** All that customers may have run, together with Python scripts of their skills. */
export const BASH_WHITELIST: readonly string[] = [
  ...['cd', 'cat', 'head', 'tail', 'less', 'more', 'ls', 'pwd', 'find', 'tree', 'du', 'df'],
  ...['grep', 'awk', 'sed', 'sort', 'uniq', 'wc', 'cut', 'tr', 'diff'],
  ...['date', 'whoami', 'uname', 'hostname', 'uptime', 'which', 'echo', 'printf'],
  ...['ping', 'dig', 'nslookup', 'traceroute'],
  ...['jq', 'base64', 'md5', 'shasum', 'file', 'stat'],
  ...['python', 'python3'],
]

/**
 * Finds the argument with which the command would write a file, run a program, set a variable, or read files that the
 * command line doesn't name.
 */
type ArgumentCheck = (args: string[]) => string | undefined

const ARGUMENT_CHECKS: Readonly<Record<string, ArgumentCheck>> = {
  // Whole folders may be searched, but not the databases that lie in them, which count as binary files.
  grep: findMatch(/^-[^-]*[az]|^--(?:t|bi|nu)/),
  diff: findMatch(/^-[^-]*a|^--te/),
  find: findMatch(/^-(?:exec|ok|delete|fprint|fls)/),
  // Long options may be shortened, and short ones be joined.
  sort: findMatch(/^-[^-]*o|^--(?:o|co|fil)/),
  tree: findMatch(/^-[^-]*[oR]/),
  file: findMatch(/^-[^-]*C|^--co/),
  base64: findMatch(/^-[^-]*o|^--o/),
  // Key definitions can set the program through which files are read.
  less: findMatch(/^-[^-]*k|^--lesskey/),
  more: findMatch(/^-[^-]*k|^--lesskey/),
  printf: findMatch(/^-v/),
  uniq: findOutputFile,
  sed: findSedScript,
  awk: findAwkProgram,
}

/** Answers the argument that the sandbox can't let pass. */
export function findForbiddenArgument(commandName: string, args: readonly ShellWord[]): string | undefined {
  if (!Object.hasOwn(ARGUMENT_CHECKS, commandName)) return undefined
  const onlyReads = commandName === 'grep' || commandName === 'diff'
  // A variable may hold an option, and a wildcard stand for a file whose name looks like one.
  const isUnpredictable = ({ text, hasVariable, hasWildcard }: ShellWord) =>
    hasVariable || (hasWildcard && !onlyReads && /^[-*?[]/.test(text))
  return ARGUMENT_CHECKS[commandName]?.(args.map(({ text }) => text)) ?? args.find(isUnpredictable)?.text
}

function findMatch(pattern: RegExp): ArgumentCheck {
  return (args) => args.find((arg) => pattern.test(arg))
}

/** `uniq` writes to its second file. */
function findOutputFile(args: string[]): string | undefined {
  const isOption = (arg: string, index: number) =>
    /^-./.test(arg) || /^-[a-z]*[fsw]$/i.test(args[index - 1] ?? '')
  return args.filter((arg, index) => arg === '--' || !isOption(arg, index))[1]
}

const SED_OPTIONS = /^-[nErsuz]*e?$/

const SED_PATTERN = String.raw`(?:\\.|\[\^?(?:\[:\w+:\]|(?!DELIMITER)[^\][\n])+\]|(?!DELIMITER)[^\\[\n])*`
const SED_ADDRESS = String.raw`(?:\d+(?:~\d+)?|\$|/${SED_PATTERN.replaceAll('DELIMITER', '/')}/I?)`
const SED_SUBSTITUTION = String.raw`s([/|#,:@!%])${SED_PATTERN.replaceAll('DELIMITER', String.raw`\1`)}\1(?:\\.|(?!\1)[^\\\n])*\1[gpIi\d]*`
/** Addresses and the commands that only print, delete and replace text. */
const SED_COMMAND = new RegExp(
  String.raw`[\s;]*(?:${SED_ADDRESS}(?:,(?:${SED_ADDRESS}|[+~]\d+))?\s*)?(?:!\s*)?(?:${SED_SUBSTITUTION}|[{}=dDgGhHlnNpPqx])[\s;]*`,
  'y',
)

/** `sed` can write files and run programs from within its script, so only scripts that are understood pass. */
function findSedScript(args: string[]): string | undefined {
  const isScriptOption = (arg: string | undefined) => arg?.startsWith('-') && arg.endsWith('e')
  const hasScriptOption = args.some(isScriptOption)
  const firstOperand = args.findIndex((arg) => !arg.startsWith('-'))
  return args.find((arg, index) => {
    const isScript = hasScriptOption ? isScriptOption(args[index - 1]) : index === firstOperand
    if (isScript) return !isHarmlessSedScript(arg)
    return arg.startsWith('-') && !SED_OPTIONS.test(arg)
  })
}

function isHarmlessSedScript(script: string): boolean {
  // One command after the other: a single expression for all of them could take for ever to fail.
  for (let position = 0; position < script.length; position = SED_COMMAND.lastIndex) {
    SED_COMMAND.lastIndex = position
    if (!SED_COMMAND.test(script)) return false
  }
  return true
}

/** Pipes, `system` (which needs no parentheses everywhere), files to read, and what is called or loaded by name. */
const UNSAFE_AWK = /(?<!\|)\|(?!\|)|\bsystem\b|getline|ARGV|@[\s\\]*\w/

function findAwkProgram(args: string[]): string | undefined {
  let position = 0
  while (/^-[Fv]/.test(args[position] ?? '')) position += args[position]?.length === 2 ? 2 : 1
  const program = args[position] ?? ''
  const firstPrint = program.indexOf('print')
  const mayPrintToFile = firstPrint >= 0 && program.includes('>', firstPrint)
  return program.startsWith('-') || mayPrintToFile || UNSAFE_AWK.test(program) ? program : undefined
}
