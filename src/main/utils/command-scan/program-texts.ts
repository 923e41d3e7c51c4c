/** The files and commands that a program of `awk` or `sed` names, each as a shell would write it. */
export function collectProgramCommands(commandName: string, program: string): string[] {
  const pattern = /awk$/.test(commandName) ? AWK_STRING : /sed$/.test(commandName) ? SED_FILE : undefined
  return pattern ? [...program.matchAll(pattern)].map((match) => match[1] ?? match[2] ?? '') : []
}

/** A string that is redirected, piped, started, or kept as a path. */
const AWK_STRING =
  /(?:[<>|]|(?<![=!<>~])=(?=\s{0,9}"\/[^"\s/]+\/[^"\s])|\bsystem\s{0,9}\(?)\s{0,9}"((?:[^"\\\n]|\\.){0,4096})"|"((?:[^"\\\n]|\\.){0,4096})"\s{0,9}\|(?!\|)/g

/** What stands behind the commands that read, write and run. */
const SED_FILE = /(?:^|[\s;{}\d$/!,])[rRwWe]\s+([^\n;}]+)|(?:^|[;{\n\d$])[rRwW](\/[^\n;}]+)/g
