/** Variables that the command itself sets somewhere, so that one that isn't in the environment may have a value. */
export function findAssignedNames(command: string): Set<string> {
  const assignments = [...command.matchAll(/(?<!\w)([a-z_]\w*)(?:\[[^\]\n]{0,99}\])?\+?=/gi)].map(
    (match) => match[1],
  )
  const declarations = command.matchAll(
    /(?<![\w-])(?:for|select|read|mapfile|readarray|getopts|local|declare|typeset|printf)[ \t]([^;|&\n]*)/g,
  )
  const names = [...declarations].flatMap((match) => match[1]?.match(/[a-z_]\w*/gi) ?? [])
  return new Set([...assignments, ...names, ...SHELL_VARIABLES].filter((name) => name !== undefined))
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
