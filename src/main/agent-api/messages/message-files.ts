/*
 * Moves file references between messages and the agent's text. Going in, attachments that pass a
 * check are listed below the message; coming out, a reply is searched for absolute paths of files
 * that exist. The two directions share no state, but both ask the file system, so a result depends
 * on the moment of the call.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import { isFile } from '#main/base/files.ts'
import { getUserHomeDir } from '#main/base/paths.ts'

/** Names the attached files below the message, those at least that there are. */
export function addAttachments(message: string, files: readonly unknown[]): string {
  const paths = files
    .map((file) => normalizeSupportedAttachmentPath(Object(file).path))
    .filter((file) => file !== undefined)
  if (paths.length === 0) return message
  return `${message}\n\n[附件文件]\n${paths.map((file) => `- ${file}`).join('\n')}`
}

function normalizeSupportedAttachmentPath(value: unknown): string | undefined {
  if (typeof value !== 'string' || !value.trim()) return undefined
  const file = value.trim()
  // Windows drives look like schemes.
  const address = /^[a-z]:[\\/]/i.test(file) ? null : URL.parse(file)
  if (address) return /^https?:$/.test(address.protocol) ? address.href : undefined
  return existsSync(file) ? file : undefined
}

interface OutputFile {
  path: string
  /** What stands before it in the reply. */
  description: string
}

const FILE_IN_TEXT = /(?:^|[\s("`'（【])(\/(?:[\p{L}\p{N}._\-/]| (?=[\p{L}\p{N}_-]))*\.[A-Za-z0-9]{1,10})/gmu

/** The existing files that a reply names. */
export function extractOutputFiles(reply: string): OutputFile[] {
  // With a function as the replacement, a `$` in the home folder's path stays literal.
  const text = reply.replaceAll('~/', () => `${getUserHomeDir()}/`)
  const found = new Map<string, OutputFile>()
  for (const { 1: file = '', index } of text.matchAll(FILE_IN_TEXT)) {
    if (found.has(file) || !isFile(file)) continue
    // `index` points at the character before the path, so `Here: ~/report.md` gives `Here:`.
    const before = text
      .slice(Math.max(0, index - 20), index)
      .replaceAll('\n', ' ')
      .trim()
    found.set(file, { path: file, description: before || path.basename(file) })
  }
  return [...found.values()]
}
