/**
 * Turns a file pattern into globs without alternatives, and those into regular expressions for
 * base names. The expansion keeps a queue: the first closed group of a glob is replaced by each of
 * its options, the results go back into the queue, and a glob with no such group is done. The
 * matcher passes a name when one of the resulting expressions fits it whole.
 */
const MAX_EXPANDED_PATTERNS = 100

/** Writes out the braces of a pattern such as `*.{ts,tsx}`, as a shell would. Inner groups come first. */
export function expandFilePattern(filePattern = ''): string[] {
  const expanded: string[] = []
  // With `{a,{b,c}}` the inner group closes first and gives `{a,b}` and `{a,c}`, then a, b, a, c.
  // The set at the end drops the second a.
  const waiting = filePattern ? [filePattern] : []
  for (let glob = waiting.shift(); glob !== undefined; glob = waiting.shift()) {
    const group = findExpandableBrace(glob)
    if (!group) {
      expanded.push(glob)
      continue
    }
    for (const option of group.options) {
      waiting.push(glob.slice(0, group.start) + option + glob.slice(group.end))
      // Counts unfinished globs and repeated results too, so growth stops during the expansion,
      // before the set removes duplicates.
      if (waiting.length + expanded.length > MAX_EXPANDED_PATTERNS) {
        throw new Error('filePattern brace 展开不能超过 100 个模式')
      }
    }
  }
  return [...new Set(expanded)]
}

/** The first closed group with a comma. */
function findExpandableBrace(glob: string): { start: number; end: number; options: string[] } | undefined {
  const open: number[] = []
  for (let at = 0; at < glob.length; at++) {
    // An escaped brace neither opens nor closes a group.
    if (isEscaped(glob, at)) continue
    if (glob[at] === '{') open.push(at)
    const start = glob[at] === '}' ? open.pop() : undefined
    if (start === undefined) continue
    const options = splitOptions(glob.slice(start + 1, at))
    if (options.length > 1) return { start, end: at + 1, options }
  }
  return undefined
}

function splitOptions(body: string): string[] {
  const options: string[] = []
  let start = 0
  for (let at = 0; at < body.length; at++) {
    if (body[at] !== ',' || isEscaped(body, at)) continue
    options.push(body.slice(start, at))
    start = at + 1
  }
  return [...options, body.slice(start)]
}

function isEscaped(text: string, at: number): boolean {
  let backslashes = 0
  // An even run of backslashes escapes only itself, so just an odd run reaches the character.
  while (text[at - 1 - backslashes] === '\\') backslashes++
  return backslashes % 2 === 1
}

/** Tests base names. Without a pattern every name passes. */
export function createFilePatternMatcher(filePattern?: string): (name: string) => boolean {
  const expressions = expandFilePattern(filePattern).map(globToRegExp)
  return (name) => expressions.length === 0 || expressions.some((expression) => expression.test(name))
}

function globToRegExp(glob: string): RegExp {
  // Escaping must come before the wildcards are translated, or the brackets of `[^]` would be
  // escaped as well. `?[1]*.ts` becomes `^[^]\[1\][^]*\.ts$`. A run of stars becomes one, which
  // spares needless backtracking.
  const source = glob
    .replace(/[.+^${}()|[\]\\]/g, '\\$&')
    .replace(/\*+/g, '[^]*')
    .replaceAll('?', '[^]')
  return new RegExp(`^${source}$`)
}
