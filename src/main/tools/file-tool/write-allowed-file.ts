import { randomUUID } from 'node:crypto'
import { constants, type Stats } from 'node:fs'
import { type FileHandle, mkdir, open, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { canonicalizePathForBoundary } from '#main/base/paths.ts'
import { assertOpenedFileAllowed, assertPathAllowed } from '#main/utils/path-security.ts'

/** The file itself may be written, but its folder is closed, its owner can't be given, or it is mounted there. */
const NOT_REPLACEABLE = ['EACCES', 'EPERM', 'EBUSY', 'EROFS']

/**
 * Writes a file's whole content where the tab may. The file is replaced in one step, so that a reader or a crash never
 * meets half of it, and keeps its mode and owner. Links stay, and so do the file's other names.
 */
export async function writeAllowedFile(target: string, content: Uint8Array): Promise<void> {
  assertPathAllowed(target)
  const file = canonicalizePathForBoundary(target)
  const existing = await readStatus(file)
  if (existing && existing.nlink > 1) return overwriteFile(file, content)
  try {
    await replaceFile(file, content, existing)
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException
    if (!existing || !NOT_REPLACEABLE.includes(code)) throw error
    await overwriteFile(file, content)
  }
}

/** Nothing for a new file. Fails when the file may not be written. */
async function readStatus(file: string): Promise<Stats | undefined> {
  try {
    await using handle = await openForWriting(file)
    return await handle.stat()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

async function openForWriting(file: string): Promise<FileHandle> {
  const handle = await open(file, constants.O_WRONLY | (constants.O_NONBLOCK ?? 0))
  try {
    await assertOpenedFileAllowed(handle, file)
    return handle
  } catch (error) {
    await handle.close()
    throw error
  }
}

async function replaceFile(file: string, content: Uint8Array, existing: Stats | undefined): Promise<void> {
  const folder = path.dirname(file)
  await mkdir(folder, { recursive: true })
  const temporary = path.join(folder, `.korvane-${randomUUID()}`)
  try {
    await writeNewFile(temporary, content, existing)
    await rename(temporary, file)
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}

async function writeNewFile(file: string, content: Uint8Array, model: Stats | undefined): Promise<void> {
  await using handle = await open(file, 'wx')
  await assertOpenedFileAllowed(handle, file)
  if (model) {
    const { uid, gid } = await handle.stat()
    if (uid !== model.uid || gid !== model.gid) await handle.chown(model.uid, model.gid)
    await handle.chmod(model.mode)
  }
  await handle.writeFile(content)
  await handle.sync()
}

async function overwriteFile(file: string, content: Uint8Array): Promise<void> {
  await using handle = await openForWriting(file)
  await handle.writeFile(content)
  await handle.truncate(content.length)
  await handle.sync()
}
