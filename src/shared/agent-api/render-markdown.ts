import { escapeHtml } from './escape-html.ts'

export interface TocEntry {
  level: number
  id: string
  text: string
}

type ListTag = 'ul' | 'ol'

const UNORDERED_ITEM = /^\s*[-*+]\s+(.+)$/
const ORDERED_ITEM = /^\s*\d+[.)]\s+(.+)$/

/** Knows the few forms that the reference text uses. Everything else is shown as it is written. */
export function renderMarkdown(markdown: string): { html: string; toc: TocEntry[] } {
  const lines = markdown.replaceAll('\r\n', '\n').split('\n')
  const blocks: string[] = []
  const toc: TocEntry[] = []
  const idCounts = new Map<string, number>()
  let paragraph: string[] = []
  let openList: ListTag | undefined
  let position = 0

  const flushParagraph = () => {
    if (paragraph.length > 0) blocks.push(`<p>${renderInline(paragraph.join(' '))}</p>`)
    paragraph = []
  }
  const closeList = () => {
    if (openList) blocks.push(`</${openList}>`)
    openList = undefined
  }
  const addBlock = (block: string) => {
    flushParagraph()
    closeList()
    blocks.push(block)
  }
  const takeWhile = (belongs: (line: string) => boolean): string[] => {
    const start = position
    while (position < lines.length && belongs(lines[position] as string)) position += 1
    return lines.slice(start, position)
  }

  while (position < lines.length) {
    const line = lines[position] as string
    const trimmed = line.trim()
    const [, marks = '', headingText = ''] = /^(#{1,4})\s+(.+)$/.exec(trimmed) ?? []
    const unordered = UNORDERED_ITEM.exec(line)?.[1]
    const item = unordered ?? ORDERED_ITEM.exec(line)?.[1]

    if (isFence(line)) {
      position += 1
      const code = takeWhile((line) => !isFence(line))
      position += 1
      addBlock(renderCodeBlock(code.join('\n'), trimmed.slice(3).trim() || 'text'))
    } else if (/^\s{2,}\S/.test(line) && !/^\s*[-*+]\s/.test(line)) {
      const code = takeWhile((line) => line.trim() === '' || /^\s{2}/.test(line))
      addBlock(renderCodeBlock(removeIndentation(code), 'text'))
    } else if (marks) {
      position += 1
      const level = marks.length
      const text = stripInlineMarkdown(headingText)
      const id = createUniqueId(text, idCounts)
      if (level > 1) toc.push({ level, id, text })
      const mark = level === 2 && isEndpointHeading(text) ? ' class="endpoint"' : ''
      addBlock(`<h${level} id="${id}"${mark}>${renderHeadingInline(headingText)}</h${level}>`)
    } else if (/^(?:-{3,}|\*{3,}|_{3,})$/.test(trimmed)) {
      position += 1
      addBlock('<hr>')
    } else if (trimmed.startsWith('>')) {
      const quote = takeWhile((line) => line.trim().startsWith('>'))
      const text = quote.map((line) => line.trim().replace(/^>\s?/, '')).join(' ')
      addBlock(`<blockquote>${renderInline(text)}</blockquote>`)
    } else if (trimmed.includes('|') && isTableSeparator(lines[position + 1] ?? '')) {
      position += 2
      const rows = takeWhile((line) => line.trim() !== '' && line.includes('|'))
      addBlock(renderTable([line, ...rows].map(parseTableRow)))
    } else if (item !== undefined) {
      position += 1
      const list: ListTag = unordered === undefined ? 'ol' : 'ul'
      flushParagraph()
      if (openList !== list) {
        closeList()
        blocks.push(`<${list}>`)
        openList = list
      }
      blocks.push(`<li>${renderInline(item)}</li>`)
    } else {
      position += 1
      if (trimmed) {
        paragraph.push(trimmed)
      } else {
        flushParagraph()
        closeList()
      }
    }
  }
  flushParagraph()
  closeList()
  return { html: blocks.join('\n'), toc }
}

function isFence(line: string): boolean {
  return line.trim().startsWith('```')
}

function removeIndentation(lines: string[]): string {
  const code = lines.map((line) => line.replace(/^\s{2}/, ''))
  return code.slice(0, code.findLastIndex((line) => line !== '') + 1).join('\n')
}

function renderInline(text: string): string {
  const codes: string[] = []
  const withoutCode = text.replace(/`([^`]+)`/g, (_, code: string) => {
    codes.push(`<code>${escapeHtml(code)}</code>`)
    return `\0CODE${codes.length - 1}\0`
  })
  return escapeHtml(withoutCode)
    .replace(/\*\*([^*]+)\*\*/g, '<strong>$1</strong>')
    .replace(/\[([^\]]+)\]\((https?:\/\/[^)]+)\)/g, '<a href="$2" rel="noreferrer">$1</a>')
    .replace(/\0CODE(\d+)\0/g, (_, index: string) => codes[Number(index)] ?? '')
}

function stripInlineMarkdown(text: string): string {
  return text
    .replace(/\[([^\]]+)\]\([^)]+\)/g, '$1')
    .replace(/[`*_~]/g, '')
    .trim()
}

function createUniqueId(text: string, counts: Map<string, number>): string {
  const words = text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\s-]/gu, '')
    .trim()
  const id = words.replace(/\s+/g, '-') || 'section'
  const count = (counts.get(id) ?? 0) + 1
  counts.set(id, count)
  return count === 1 ? id : `${id}-${count}`
}

function isEndpointHeading(text: string): boolean {
  return /^(?:GET|POST|DELETE|PUT|PATCH|WS)\s+\//.test(text)
}

function renderHeadingInline(text: string): string {
  const [, method = '', path = ''] =
    /^(GET|POST|DELETE|PUT|PATCH|WS)\s+(.*)$/.exec(stripInlineMarkdown(text)) ?? []
  return method
    ? `<span class="method ${method.toLowerCase()}">${method}</span><code>${escapeHtml(path)}</code>`
    : renderInline(text)
}

function parseTableRow(line: string): string[] {
  return line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => cell.trim())
}

function isTableSeparator(line: string): boolean {
  return parseTableRow(line).every((cell) => /^:?-{3,}:?$/.test(cell))
}

function renderTable(rows: string[][]): string {
  const width = Math.max(...rows.map((row) => row.length))
  const [head = '', ...body] = rows.map((row, index) => {
    const tag = index === 0 ? 'th' : 'td'
    const cells = Array.from({ length: width }, (_, column) => renderInline(row[column] ?? ''))
    return `<tr>${cells.map((cell) => `<${tag}>${cell}</${tag}>`).join('')}</tr>`
  })
  return `<div class="table"><table><thead>${head}</thead><tbody>${body.join('')}</tbody></table></div>`
}

function renderCodeBlock(code: string, language: string): string {
  const head = `<div><span>${escapeHtml(language)}</span><button type="button">复制</button></div>`
  return `<div class="code">${head}<pre><code>${escapeHtml(code)}</code></pre></div>`
}
