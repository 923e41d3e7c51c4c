import { copyFile, link, open, rename, rm, writeFile } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'

/**
 * Replaces a file in one step, so that a reader or a crash never meets half of it. A crash of the machine can empty it
 * unless it is flushed, which takes a few milliseconds.
 */
export async function replaceFile(file: string, content: string, flush = false): Promise<void> {
  const temporary = `${file}.tmp-${process.pid}-${Date.now()}`
  try {
    await writeFile(temporary, content, { flush })
    await rename(temporary, file).catch(async (error: NodeJS.ErrnoException) => {
      // Some systems don't rename over an existing file.
      if (error.code !== 'EEXIST' && error.code !== 'EPERM') throw error
      await rm(file)
      await rename(temporary, file)
    })
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}

const BUSY_CODES = ['EPERM', 'EACCES', 'EBUSY']
const RENAME_ATTEMPTS = 40

/** Windows renames no folder while somebody reads a file in it. */
export async function renameFolder(source: string, target: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(source, target)
    } catch (error) {
      const isBusy = BUSY_CODES.includes((error as NodeJS.ErrnoException).code ?? '')
      if (!isBusy || attempt === RENAME_ATTEMPTS) throw error
      await delay(50)
    }
  }
}

/** Makes the content of a file, or the names in a folder, survive a crash of the machine where the system can do so. */
export async function syncToDisk(target: string): Promise<void> {
  try {
    await using handle = await open(target)
    await handle.sync()
  } catch {
    // Windows opens no folders, and some network drives know no such call.
  }
}

/** False when there is nothing to copy. */
export async function copyFileIfExists(source: string, target: string): Promise<boolean> {
  try {
    await copyFile(source, target)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    return false
  }
}

/** Gives a file a second name, or copies it where the file system knows no such thing. */
export async function linkOrCopyFile(source: string, target: string): Promise<void> {
  try {
    await link(source, target)
  } catch {
    await copyFile(source, target)
    await syncToDisk(target)
  }
}
