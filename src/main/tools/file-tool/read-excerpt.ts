import type { FileHandle } from 'node:fs/promises'
import type { ToolResult } from '#main/agent-loop/contract.ts'
import { readSomeLines } from '#main/base/read-lines.ts'
import type { ReadParams } from './read-tool.ts'

const MAX_LINES = 2000
const MAX_BYTES = 50 * 1024

/** How images begin, decoded as text. */
const IMAGE_START = /^(?:\uFFFDPNG\r|GIF8[79]a|RIFF.{4,12}WEBP|\uFFFD{3,4}.{0,6}(?:JFIF|Exif))/s

/** Answers the wanted lines, as far as they fit, and tells how to read on. */
export async function readExcerpt(
  file: FileHandle,
  { path, offset = 1, limit = MAX_LINES }: ReadParams,
  signal?: AbortSignal,
): Promise<ToolResult> {
  const first = Math.max(1, Math.trunc(offset))
  const length = Math.min(Math.max(1, Math.trunc(limit)), MAX_LINES)
  // With the line behind them, which may be the empty one at the end of the file.
  const numbers = Array.from({ length: length + 1 }, (_, index) => first + index)
  const { texts, lineCount } = await readSomeLines(file.fd, new Set(numbers), MAX_BYTES, signal)
  if (first > lineCount) throw new Error(`offset ${first} 超出文件末尾（共 ${lineCount} 行）`)

  const lines = takeFitting(numbers.slice(0, length).flatMap((number) => texts.get(number) ?? []))
  const last = first + lines.length - 1
  const isComplete = last === lineCount || (last === lineCount - 1 && texts.get(lineCount) === '')
  const text = lines.join('\n')

  if (first === 1 && IMAGE_START.test(text)) {
    const notice = `[图片文件不通过 read 传递内容。请调用 media_analysis 分析图片: ${path}]`
    return {
      content: [{ type: 'text', text: notice }],
      details: { imagePath: path, requiresMediaAnalysis: true },
    }
  }
  if (text.includes('\0')) throw new Error(`不是文本文件，read 无法读取: ${path}`)
  if (first === 1 && isComplete && !text.trim()) {
    const { size } = await file.stat()
    return { content: [{ type: 'text', text: `[文件存在，内容为空（${size} 字节）]` }] }
  }
  const content: ToolResult['content'] = []
  // Model services refuse empty texts.
  if (text.trim()) content.push({ type: 'text', text: text.replace(/^\uFEFF/, '') })
  if (!isComplete || !text.trim()) {
    const more = isComplete ? '' : `。继续读取请用 offset=${last + 1}`
    content.push({ type: 'text', text: `[第 ${first}-${last} 行，共 ${lineCount} 行${more}]` })
  }
  return { content }
}

/** The first one in any case. */
function takeFitting(lines: string[]): string[] {
  let bytes = 0
  const end = lines.findIndex((line, index) => {
    bytes += Buffer.byteLength(line) + 1
    return index > 0 && bytes > MAX_BYTES
  })
  return end < 0 ? lines : lines.slice(0, end)
}
