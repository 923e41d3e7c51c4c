export const DEFAULT_CHUNK_OVERLAP = 200
/** A chunk has to be longer than what it repeats of the one before, wherever it is cut. */
const MIN_CHUNK_SIZE = 250
/** A chunk may end earlier than it has to, but not before this share of its size. */
const EARLIEST_BREAK = 0.8

/** The best first. */
const BREAKS = ['\n\n', '。', '！', '？', '.', '!', '?']

/** Cuts the text where a paragraph or a sentence ends. Each chunk begins with the end of the one before. */
export function splitTextIntoChunks(text: string, maxChunkSize: number): string[] {
  const size = Math.max(Math.trunc(maxChunkSize), MIN_CHUNK_SIZE)
  const chunks: string[] = []
  let start = 0
  let end: number
  do {
    end = start + size < text.length ? findBreak(text, start, size) : text.length
    chunks.push(text.slice(start, end))
    start = end - DEFAULT_CHUNK_OVERLAP
  } while (end < text.length)
  return chunks
}

function findBreak(text: string, start: number, size: number): number {
  const earliest = start + Math.floor(size * EARLIEST_BREAK) + 1
  const latest = start + size
  for (const mark of BREAKS) {
    const position = text.slice(earliest, latest + mark.length).lastIndexOf(mark)
    if (position >= 0) return earliest + position + mark.length
  }
  return latest
}
