// Programs in which a line of text is a script. Only what is known to print, search and replace passes.

const SED_PATTERN = String.raw`(?:\\.|\[(?:\[:\w+:\]|(?!DELIMITER)[^\][\n])+\]|(?!DELIMITER)[^\\[\n])*`
const SED_ADDRESS = String.raw`(?:\d+(?:~\d+)?|\$|/${SED_PATTERN.replaceAll('DELIMITER', '/')}/I?)`
const SED_SUBSTITUTION = String.raw`s([/|#,:@!%])${SED_PATTERN.replaceAll('DELIMITER', String.raw`\1`)}\1(?:\\.|(?!\1)[^\\\n])*\1[gpIi\d]*`
/** Addresses and the commands that only print, delete and replace text. */
const SED_COMMAND = new RegExp(
  String.raw`[\s;]*(?:${SED_ADDRESS}(?:,(?:${SED_ADDRESS}|[+~]\d+))?\s*)?(?:!\s*)?(?:${SED_SUBSTITUTION}|[{}=dDgGhHlnNpPqx])[\s;]*`,
  'y',
)

/** `sed` can write files and run programs from within its script. */
export function isHarmlessSedScript(script: string): boolean {
  // One command after the other: a single expression for all of them could take for ever to fail.
  for (let position = 0; position < script.length; position = SED_COMMAND.lastIndex) {
    SED_COMMAND.lastIndex = position
    if (!SED_COMMAND.test(script)) return false
  }
  return true
}

/**
 * Everything through which an `awk` program reaches files, other programs and its own arguments, wherever it stands:
 * where a string or an expression ends, only the program itself can tell.
 */
const AWK_EXIT = /(?<!\|)\|(?!\|)|\bsystem\b|getline|ARGV|ARGC|ENVIRON|SYMTAB|FUNCTAB|PROCINFO|@|\\\n/

export function isHarmlessAwkProgram(program: string): boolean {
  const firstPrint = program.indexOf('print')
  const mayPrintToFile = firstPrint >= 0 && program.includes('>', firstPrint)
  return !mayPrintToFile && !AWK_EXIT.test(program)
}

/** Modules are read from any folder that the filter names. */
export function isHarmlessJqFilter(filter: string): boolean {
  return !/\b(?:import|include)\b/.test(filter)
}
