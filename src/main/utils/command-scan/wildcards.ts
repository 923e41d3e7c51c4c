/** Whether the shell may put the file in the pattern's place. Sets such as `[a-z]` stand for any character here. */
export function matchesWildcards(pattern: string, file: string): boolean {
  const parts = pattern.split('/')
  const names = file.split('/')
  return parts.length === names.length && parts.every((part, index) => matchesName(part, names[index] ?? ''))
}

function matchesName(pattern: string, name: string): boolean {
  if (name.startsWith('.') && !/^[.\\[]/.test(pattern)) return false
  // All places that the pattern may have reached, so that no pattern takes long.
  let reached = new Set([0])
  for (const token of splitPattern(pattern)) {
    if (token.startsWith('*')) {
      const first = Math.min(...reached)
      reached = new Set(Array.from({ length: name.length - first + 1 }, (_, index) => first + index))
    } else {
      const isMatch = (place: number) =>
        place < name.length && (token === '?' || token.length > 1 || token === name[place])
      reached = new Set([...reached].filter(isMatch).map((place) => place + 1))
    }
    if (reached.size === 0) return false
  }
  return reached.has(name.length)
}

function splitPattern(pattern: string): string[] {
  // Behind the last closing bracket there is no set, and each opening one would be searched for its end.
  const end = pattern.lastIndexOf(']') + 1
  const tokens = pattern.slice(0, end).match(/\[[^\]]+\]|\*+|./gs) ?? []
  return [...tokens, ...(pattern.slice(end).match(/\*+|./gs) ?? [])]
}
