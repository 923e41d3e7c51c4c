import { getFileName } from '#renderer/agent-files/agent-file-path.ts'
import type { ComposerFile } from '#renderer/state/composer-attachment.ts'

export interface ReferenceImage {
  /** The number in its line. */
  index: number
  path: string
  name: string
}

export interface ReferenceFile extends ComposerFile {
  index: number
}

interface Extracted<Entry> {
  entries: Entry[]
  /** The text without their lines. */
  text: string
}

// A sent message tells the agent of its attachments in lines of its own; a stored history has nothing else of them.

export function extractReferenceImages(text: string): Extracted<ReferenceImage> {
  return extractLines(text, /^\[参考图(\d+)\]:(.+?)\r?$/gm)
}

export function extractReferenceFiles(text: string): Extracted<ReferenceFile> {
  const { entries, text: rest } = extractLines(text, /^\[参考文件(\d+)\]:(.+?)\r?$/gm)
  const toFile = (entry: ReferenceImage) => ({
    ...entry,
    id: `reference-file-${entry.index}-${entry.path}`,
    size: 0,
    type: 'application/octet-stream',
    isReference: true,
  })
  return { entries: entries.map(toFile), text: rest }
}

function extractLines(text: string, pattern: RegExp): Extracted<ReferenceImage> {
  const entries: ReferenceImage[] = []
  const rest = text.replace(pattern, (_line, index: string, given: string) => {
    const path = given.trim()
    entries.push({ index: Number(index), path, name: getFileName(path) })
    return ''
  })
  return {
    entries: entries.sort((a, b) => a.index - b.index),
    text: rest.replace(/\n{3,}/g, '\n\n').trim(),
  }
}
