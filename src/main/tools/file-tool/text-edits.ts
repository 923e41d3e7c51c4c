export type EditReplacement = {
  /** Must occur exactly once. */
  oldText: string
  newText: string
}

/**
 * Replaces the texts at the places where the original has them, and leaves all else as it is. Line feeds in the texts
 * stand for whatever ends the file's lines. Fails with the reason for the model.
 */
export function applyEdits(original: string, edits: readonly EditReplacement[]): string {
  const text = unifyLineEnds(original)
  const places = edits
    .map(({ oldText, newText }, index) => {
      const wanted = unifyLineEnds(oldText)
      const start = findOnlyOccurrence(text, wanted, `edits[${index}]`)
      return { index, start, end: start + wanted.length, newText }
    })
    .sort((a, b) => a.start - b.start)
  const toOriginalPosition = createPositionMap(original)
  let result = ''
  let copied = 0
  let previous: (typeof places)[number] | undefined
  for (const place of places) {
    if (previous && place.start < previous.end) {
      throw new Error(`edits[${previous.index}] 与 edits[${place.index}] 修改的内容重叠，请合并为一处`)
    }
    const start = toOriginalPosition(place.start)
    const newText = adoptLineEnds(place.newText, original, start)
    result += original.slice(copied, start) + newText
    copied = toOriginalPosition(place.end)
    previous = place
  }
  return result + original.slice(copied)
}

export function unifyLineEnds(text: string): string {
  return text.replaceAll('\r\n', '\n')
}

/** Where a text stands. Occurrences don't overlap. */
export function findOccurrences(text: string, wanted: string): number[] {
  const found: number[] = []
  if (!wanted) return found
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + wanted.length)) found.push(at)
  return found
}

function findOnlyOccurrence(text: string, wanted: string, name: string): number {
  if (!wanted) throw new Error(`${name} 的 oldText 不能为空`)
  const found = findOccurrences(text, wanted)
  if (found.length === 1) return found[0]!
  throw new Error(
    found.length === 0
      ? `${name} 的 oldText 在文件中未找到，必须与原文完全一致（包括空格和缩进）`
      : `${name} 的 oldText 在文件中出现 ${found.length} 次，请加入前后文使其唯一`,
  )
}

/** Leads from the text with unified line ends back to the original. To be asked for growing positions. */
function createPositionMap(original: string): (position: number) => number {
  let carriageReturns = 0
  let next = original.indexOf('\r\n')
  return (position) => {
    while (next >= 0 && next - carriageReturns < position) {
      carriageReturns++
      next = original.indexOf('\r\n', next + 2)
    }
    return position + carriageReturns
  }
}

/** The new lines end like those that follow, or like the file's first one. */
function adoptLineEnds(newText: string, original: string, position: number): string {
  const [lineEnd] = /\r?\n/.exec(original.slice(position)) ?? /\r?\n/.exec(original) ?? []
  return lineEnd === '\r\n' ? unifyLineEnds(newText).replaceAll('\n', '\r\n') : newText
}
