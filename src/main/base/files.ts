import {
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('FS Utils')

/** For folders that hold keys or conversations: only their owner may enter them. */
export const PRIVATE_FOLDER = 0o700

/** True when something was there already, false when the folder was created. */
export function ensureDirectoryExists(folder: string, mode?: number): boolean {
  if (existsSync(folder)) return true
  mkdirSync(folder, { recursive: true, mode })
  return false
}

export function safeReadFile(file: string, defaultValue = '', encoding: BufferEncoding = 'utf8'): string {
  if (!existsSync(file)) return defaultValue
  try {
    return readFileSync(file, encoding)
  } catch (error) {
    logger.warn(`读取文件失败: ${file}`, error)
    return defaultValue
  }
}

/** Replaces the file in one step, so that a reader or a crash never meets half of it. Its mode stays unless given. */
export function safeWriteFile(
  file: string,
  content: string | Uint8Array,
  encoding: BufferEncoding = 'utf8',
  mode?: number,
): void {
  ensureDirectoryExists(path.dirname(file))
  const existing = statSync(file, { throwIfNoEntry: false })
  const destination = existing ? realpathSync(file) : file
  const temporary = `${destination}.tmp-${process.pid}-${Date.now()}`
  try {
    writeFileSync(temporary, content, { encoding, mode: mode ?? existing?.mode, flush: true })
    renameSync(temporary, destination)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}

export function isDirectory(target: string): boolean {
  return readStatus(target)?.isDirectory() ?? false
}

export function isFile(target: string): boolean {
  return readStatus(target)?.isFile() ?? false
}

function readStatus(target: string) {
  try {
    return statSync(target, { throwIfNoEntry: false })
  } catch {
    return undefined
  }
}

/** Removes a file or a whole folder. False when nothing was there or the removal failed. */
export function safeRemove(target: string): boolean {
  try {
    // `lstat`, so that a link whose target is gone is removed too. An empty path ends here as well.
    if (!lstatSync(target, { throwIfNoEntry: false })) return false
    // Resolved: a separator behind a link's name would lead on into the folder that the link names.
    rmSync(path.resolve(target), { recursive: true, force: true })
    return true
  } catch (error) {
    logger.warn(`删除失败: ${target}`, error)
    return false
  }
}

/** No shell that this host runs in shows archives as folders, so an ordinary copy keeps them whole. */
export function copyFilePreservingArchive(source: string, target: string): void {
  // A named pipe without a writer would hold up the whole host.
  if (!statSync(source).isFile()) throw new Error(`不是普通文件: ${source}`)
  copyFileSync(source, target)
}

export function copyDirectory(source: string, target: string): void {
  const entries = readdirSync(source, { withFileTypes: true })
  ensureDirectoryExists(target)
  for (const entry of entries) {
    const copy = entry.isDirectory() ? copyDirectory : copyFilePreservingArchive
    copy(path.join(source, entry.name), path.join(target, entry.name))
  }
}
