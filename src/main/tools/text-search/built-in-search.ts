import { closeSync, fstatSync, openSync, readdirSync, readSync, statSync } from 'node:fs'
import path from 'node:path'
import { createFilePatternMatcher } from './file-pattern.ts'
import type { SearchHit, SearchOutcome, SearchRequest } from './search-request.ts'
import { createTextPatternMatcher, type TextPatternMatcher } from './text-pattern.ts'

/** Files that hold no text. */
const BINARY_EXTENSIONS = new Set(
  (
    '.7z .app .asar .bin .bmp .class .dll .dmg .doc .docx .exe .gif .gz .ico .jar .jpeg .jpg .mov .mp3 .mp4 .pdf ' +
    '.png .ppt .pptx .rar .so .tar .tiff .webp .xls .xlsx .zip'
  ).split(' '),
)
const BLOCK_BYTES = 1024 * 1024
const LINE_FEED = 0x0a

/**
 * Searches without any program. It works synchronously, which is several times faster with many small files, and so
 * belongs into a thread of its own.
 */
export function searchFolders(request: SearchRequest): SearchOutcome {
  const hits: SearchHit[] = []
  const matcher = createTextPatternMatcher(request)
  const isWanted = createFilePatternMatcher(request.filePattern)
  const excluded = new Set(request.excludeDirs)
  const block = Buffer.allocUnsafe(BLOCK_BYTES)
  const isFull = () => hits.length > request.maxLines

  const visitFile = (file: string) => {
    if (BINARY_EXTENSIONS.has(path.extname(file).toLowerCase()) || !isWanted(path.basename(file))) return
    try {
      for (const hit of searchFile(file, matcher, !request.regex, block)) {
        hits.push(hit)
        if (isFull()) return
      }
    } catch {
      // It can't be read, or went away.
    }
  }
  const visitFolder = (folder: string) => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      if (isFull()) return
      const target = path.join(folder, entry.name)
      if (entry.isFile()) visitFile(target)
      else if (entry.isDirectory() && !excluded.has(entry.name)) visitFolder(target)
    }
  }
  for (const target of request.paths) {
    if (isFull()) break
    const status = statSync(target)
    if (status.isFile()) visitFile(target)
    else if (status.isDirectory()) visitFolder(target)
  }
  return { hits: hits.slice(0, request.maxLines), isTruncated: isFull() }
}

function* searchFile(
  file: string,
  matcher: TextPatternMatcher,
  isLiteral: boolean,
  block: Buffer,
): Generator<SearchHit> {
  for (const { bytes, firstLine } of readWholeLines(file, block)) {
    const text = bytes.toString()
    // No plain text reaches over a line's end, so one look at all lines spares most of them their own.
    if (isLiteral && matcher(text).length === 0) continue
    for (const [index, line] of text.split('\n').entries()) {
      const patterns = matcher(line.endsWith('\r') ? line.slice(0, -1) : line)
      if (patterns.length > 0) yield { file, line: firstLine + index, patterns }
    }
  }
}

/** The file in pieces that end where a line does, without the line feed there. Each piece overwrites the one before. */
function* readWholeLines(file: string, block: Buffer): Generator<{ bytes: Buffer; firstLine: number }> {
  const handle = openSync(file, 'r')
  try {
    const { size } = fstatSync(handle)
    let unfinished: Buffer[] = []
    let firstLine = 1
    for (let position = 0; position < size; ) {
      const data = block.subarray(0, readSync(handle, block))
      position = data.length > 0 ? position + data.length : size
      const isLast = position >= size
      const feed = data.lastIndexOf(LINE_FEED)
      const end = isLast && feed !== data.length - 1 ? data.length : feed
      if (isLast || feed >= 0) {
        const bytes = unfinished.length
          ? Buffer.concat([...unfinished, data.subarray(0, end)])
          : data.subarray(0, end)
        yield { bytes, firstLine }
        if (!isLast) firstLine += countLineFeeds(bytes) + 1
        unfinished = []
      }
      if (!isLast) unfinished.push(Buffer.from(data.subarray(feed + 1)))
    }
  } finally {
    closeSync(handle)
  }
}

function countLineFeeds(bytes: Buffer): number {
  let count = 0
  for (let at = bytes.indexOf(LINE_FEED); at >= 0; at = bytes.indexOf(LINE_FEED, at + 1)) count++
  return count
}
