const ASSIGNMENT = /(?<!\w)([a-z_]\w*)(?:\[[^\]\n]{0,99}\])?\+?=/gi
const LOOP = /(?<![\w-])(?:for|select)[ \t]+([a-z_]\w*)/gi
const DECLARATION =
  /(?<![\w-])(?:read|mapfile|readarray|getopts|local|declare|typeset|printf)[ \t]([^;|&\n]*)/g

/** Variables that the command itself sets somewhere, so that one that isn't in the environment may have a value. */
export function findAssignedNames(command: string): Set<string> {
  const declared = [...command.matchAll(DECLARATION)].flatMap(
    (match) => match[1]?.match(/(?<![\w${])[a-z_]\w*/gi) ?? [],
  )
  const assigned = [...command.matchAll(ASSIGNMENT), ...command.matchAll(LOOP)].flatMap(
    (match) => match[1] ?? [],
  )
  const names = new Set([...declared, ...assigned, ...SHELL_VARIABLES])
  // Functions and other shells have arguments, the command itself has none.
  if (/\(\s*\)|\bset\b|sh\b/.test(command)) for (const name of '@*123456789') names.add(name)
  return names
}

/** The shell sets these by itself. */
const SHELL_VARIABLES = [
  ...['PWD', 'OLDPWD', 'PPID', 'UID', 'EUID', 'RANDOM', 'SECONDS', 'LINENO', 'HOSTNAME', 'OSTYPE', 'REPLY'],
  ...[
    'OPTARG',
    'OPTIND',
    'BASH',
    'BASH_SOURCE',
    'BASH_VERSION',
    'BASHPID',
    'FUNCNAME',
    'PIPESTATUS',
    'SHLVL',
  ],
]
