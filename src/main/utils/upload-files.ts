import { lstatSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { ensureDirectoryExists, PRIVATE_FOLDER } from '#main/base/files.ts'
import { expandUserPath } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'

const DEFAULT_NAME = 'attachment'

/** Keeps a name from outside as close to itself as is safe; it never leads out of its folder. */
export function sanitizeUploadFileName(
  name: string,
  fallbackName = DEFAULT_NAME,
  platform: NodeJS.Platform = process.platform,
): string {
  const { basename } = platform === 'win32' ? path.win32 : path.posix
  const safeName = (basename(name.trim()) || fallbackName)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what must go.
    .replace(/[\\/:*?"<>|\u0000-\u001F]/g, '_')
    .replace(/\s+/g, ' ')
    .trim()
  return ['', '.', '..'].includes(safeName) ? fallbackName : shortenFileName(safeName)
}

/** Many file systems take 255 bytes, which is 85 Chinese characters. The rest is left for a number. */
const MAX_NAME_BYTES = 240

function shortenFileName(name: string): string {
  const bytes = Buffer.from(name)
  if (bytes.length <= MAX_NAME_BYTES) return name
  const { ext } = path.parse(name)
  // What is longer follows a full stop within a title.
  const extension = ext.length <= 16 ? ext : ''
  const stem = bytes.subarray(0, MAX_NAME_BYTES - Buffer.byteLength(extension))
  // As a stream, the decoder holds back a character that was cut in two.
  return new TextDecoder().decode(stem, { stream: true }) + extension
}

/** The first free name in the folder: `report.pdf`, then `report (1).pdf`. Nothing is created. */
export function getAvailableUploadPath(
  folder: string,
  name: string,
  fallbackName = DEFAULT_NAME,
): { fileName: string; filePath: string } {
  const safeName = sanitizeUploadFileName(name, fallbackName)
  const { name: stem, ext } = path.parse(safeName)
  let fileName = safeName
  for (let count = 1; isTaken(path.join(folder, fileName)); count++) {
    fileName = `${stem || fallbackName} (${count})${ext}`
  }
  return { fileName, filePath: path.join(folder, fileName) }
}

/** A link whose target is missing takes its name too: writing to it would create a file elsewhere. */
function isTaken(filePath: string): boolean {
  return lstatSync(filePath, { throwIfNoEntry: false }) !== undefined
}

/** Where uploads and the media of chats lie until they are deleted, whatever tab they are for. */
export function getUploadFolder(): string {
  const { workspaceDir } = SystemConfigStore.getInstance().getWorkspaceSettings()
  return path.join(expandUserPath(workspaceDir), '.korvane/temp/uploads')
}

/** Takes the first free name without waiting in between, so that no two uploads get the same. */
export function storeUpload(
  bytes: Buffer,
  name: string,
  fallbackName?: string,
): { fileName: string; filePath: string } {
  const folder = getUploadFolder()
  ensureDirectoryExists(folder, PRIVATE_FOLDER)
  const target = getAvailableUploadPath(folder, name, fallbackName)
  try {
    writeFileSync(target.filePath, bytes, { flag: 'wx' })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') rmSync(target.filePath, { force: true })
    throw error
  }
  return target
}
