export interface ProtectedMarkdown {
  masked: string
  /** Puts the code back into the masked text, or into what became of it. */
  restore(text: string): string
}

/** Replaces fenced and inline code by tokens, so that a text can be changed without touching its code. */
export function protectMarkdownCode(text: string): ProtectedMarkdown {
  let prefix = '\uE000korvane-code-'
  while (text.includes(prefix)) prefix += '_'
  const parts: string[] = []
  const protect = (code: string) => `${prefix}${parts.push(code) - 1}\uE001`

  let fence: string | undefined
  const maskLine = (line: string) => {
    if (fence) {
      if (closesFence(line, fence)) fence = undefined
      return protect(line)
    }
    fence = /^[ \t]*(`{3,}|~{3,})/.exec(line)?.[1]
    return fence ? protect(line) : maskInlineCode(line, protect)
  }
  // The split keeps the line breaks, at the odd places.
  const masked = text
    .split(/(\r?\n)/)
    .map((piece, index) => (index % 2 ? piece : maskLine(piece)))
    .join('')
  const token = new RegExp(`${prefix}(\\d+)\uE001`, 'g')
  return { masked, restore: (changed) => changed.replace(token, (whole, index) => parts[index] ?? whole) }
}

function closesFence(line: string, fence: string): boolean {
  return /^[ \t]*(`+|~+)[ \t]*$/.exec(line)?.[1]?.startsWith(fence) === true
}

function maskInlineCode(line: string, protect: (code: string) => string): string {
  let masked = ''
  let rest = line
  while (true) {
    const run = /`+/.exec(rest)
    if (!run) return masked + rest
    const end = rest.indexOf(run[0], run.index + run[0].length)
    if (end < 0) return masked + rest
    const behind = end + run[0].length
    masked += rest.slice(0, run.index) + protect(rest.slice(run.index, behind))
    rest = rest.slice(behind)
  }
}
