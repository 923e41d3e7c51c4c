const SEPARATOR_CELL = /^\s*:?-+:?\s*$/
const UNESCAPED_PIPE = /(?<!\\)\|/

/**
 * Models stream tables whose rows differ in their number of cells, or whose separator row runs on into the first
 * data row, and such tables are shown as plain text. This gives every row the header's number of cells.
 */
export function fixMarkdownTables(markdown: string): string {
  if (!markdown?.includes('|')) return markdown
  const lines = markdown.split('\n')
  const fixed: string[] = []
  let fence: string | undefined
  let index = 0
  while (index < lines.length) {
    const line = lines[index]!
    const fenceMark = /^\s*(```|~~~)/.exec(line)?.[1]
    if (fenceMark) {
      if (!fence) fence = fenceMark
      else if (fence === fenceMark) fence = undefined
    }
    const head = fence || fenceMark ? undefined : readTableHead(line, lines[index + 1])
    if (!head) {
      fixed.push(line)
      index++
      continue
    }

    const { header, separator, body } = head
    index += 2
    while (index < lines.length && isTableLine(lines[index]!)) {
      const cells = splitRow(lines[index]!)
      if (cells.every(isSeparatorCell)) break
      body.push(cells)
      index++
    }
    fixed.push(
      formatRow(header),
      formatRow(resize(separator, header.length, '---').map(normalizeSeparatorCell)),
    )
    for (const cells of body) fixed.push(formatRow(resize(cells, header.length, '')))
  }
  return fixed.join('\n')
}

/** Also maps a range of positions. It is exact as long as neither end lies inside a table. */
export function fixMarkdownTablesWithRange(
  markdown: string,
  rangeStart: number,
  rangeEnd: number,
): { markdown: string; rangeStart: number; rangeEnd: number } {
  const start = Math.min(Math.max(rangeStart, 0), markdown.length)
  const end = Math.min(Math.max(rangeEnd, start), markdown.length)
  const fixed = fixMarkdownTables(markdown)
  if (fixed === markdown) return { markdown, rangeStart: start, rangeEnd: end }
  const mapPosition = (position: number) =>
    Math.min(fixMarkdownTables(markdown.slice(0, position)).length, fixed.length)
  return { markdown: fixed, rangeStart: mapPosition(start), rangeEnd: mapPosition(end) }
}

interface TableHead {
  header: string[]
  separator: string[]
  body: string[][]
}

function readTableHead(line: string, nextLine: string | undefined): TableHead | undefined {
  if (nextLine === undefined || !isTableLine(line) || !isTableLine(nextLine)) return undefined
  const header = splitRow(line)
  const cells = splitRow(nextLine)
  const firstDataCell = cells.findIndex((cell) => !isSeparatorCell(cell))
  if (firstDataCell === 0) return undefined
  if (firstDataCell < 0) return { header, separator: cells, body: [] }
  return { header, separator: cells.slice(0, firstDataCell), body: [cells.slice(firstDataCell)] }
}

function isTableLine(line: string): boolean {
  return line.trimStart().startsWith('|')
}

function isSeparatorCell(cell: string): boolean {
  return SEPARATOR_CELL.test(cell)
}

/** Pipes inside code spans split cells too, as in every GFM renderer. */
function splitRow(line: string): string[] {
  const cells = line.trim().replace(/^\|/, '').split(UNESCAPED_PIPE)
  if (cells.length > 1 && cells.at(-1) === '') cells.pop()
  return cells
}

function resize(cells: string[], count: number, filler: string): string[] {
  return Array.from({ length: count }, (_, index) => cells[index] ?? filler)
}

function normalizeSeparatorCell(cell: string): string {
  const trimmed = cell.trim()
  return `${trimmed.startsWith(':') ? ':' : ''}---${trimmed.endsWith(':') ? ':' : ''}`
}

function formatRow(cells: string[]): string {
  return `| ${cells.map((cell) => cell.trim()).join(' | ')} |`
}
