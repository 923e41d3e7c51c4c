/*
 * Serves the file drawer: it lists folders, previews files, renames, copies, deletes and saves
 * them, and keeps each tab's bound folder and recent files. Paths from the page pass through
 * `requirePath` before the disk is read or changed, and the handlers go on with the path it
 * returns. Errors are thrown freely, since `answerFailure` makes them the answer. Bindings and
 * recent files are kept in `SystemConfigStore`, while previews and saving go through the path
 * security helpers with the tab's id.
 */
import { accessSync, constants, lstatSync, renameSync } from 'node:fs'
import { copyFile, readdir, rm, stat, unlink } from 'node:fs/promises'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { isDirectory, isFile } from '#main/base/files.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { inTurn } from '#main/base/in-turn.ts'
import { canonicalizePathForBoundary } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { writeAllowedFile } from '#main/tools/file-tool/write-allowed-file.ts'
import { imageToDataUrl } from '#main/utils/data-url.ts'
import { isAllowedFileDrawerFile, resolveAllowedFileDrawerPath } from '#main/utils/file-drawer-path.ts'
import {
  openAllowedFile,
  resolveBoundFolderPath,
  runWithPathSecuritySession,
} from '#main/utils/path-security.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { FilePreview, FolderEntry } from '#types/operations/file-drawer.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

const logger = createLogger('FileDrawer')

const DEFAULT_PREVIEW_LENGTH = 1024 ** 2
/**
 * Both patterns expect the extension with its dot and in lower case, as `readPreview` prepares it.
 */
const IMAGE_EXTENSION = /^\.(?:jpe?g|png|gif|webp|svg|bmp|ico)$/
const BINARY_EXTENSION =
  /^\.(?:exe|dll|so|dylib|bin|dat|zip|tar|gz|7z|rar|mp3|mp4|avi|mov|pdf|docx?|xlsx?|pptx?)$/

export const fileDrawerOperations = {
  'file-drawer:get-bound-folder': answerFailure(({ tabId = '' }) => ({
    success: true,
    boundFolder: SystemConfigStore.getInstance().getTabConfig(tabId)?.boundFolder ?? null,
  })),
  'file-drawer:set-bound-folder': answerFailure(async ({ tabId = '', boundFolder: wanted = null }) => {
    // Null releases the binding and needs no check. For other values an empty result means that
    // the folder was refused.
    const boundFolder = wanted === null ? null : resolveBoundFolderPath(wanted)
    if (wanted !== null && !boundFolder) {
      throw new Error('项目目录不存在、不是文件夹，或不符合当前运行模式的目录限制')
    }
    // Store first, then the open tab, then the end of the runtime: whatever starts afterwards
    // meets the new folder in both places.
    SystemConfigStore.getInstance().updateTabBoundFolder(tabId, boundFolder)
    const gateway = getGatewayInstance()
    const tab = gateway?.getTabManager().getTab(tabId)
    if (tab) tab.boundFolder = boundFolder
    // The binding is saved by now, so a runtime that won't end is logged and the answer remains a
    // success.
    try {
      await gateway?.destroySessionRuntime(tabId)
    } catch (error) {
      logger.error('销毁 Runtime 失败（不影响绑定保存）:', getErrorMessage(error))
    }
    return { success: true, boundFolder }
  }),

  'file-drawer:read-dir': answerFailure(async ({ dirPath, tabId }) => ({
    success: true,
    items: await listFolder(requirePath(dirPath, tabId)),
  })),
  'file-drawer:check-file': answerFailure(
    ({ filePath, tabId = '' }) => {
      const allowed = isAllowedFileDrawerFile(filePath, tabId)
      return { success: true, allowed, isFile: allowed }
    },
    { fields: { allowed: false } },
  ),
  'file-drawer:read-file': answerFailure(async ({ filePath, maxSize, tabId = '' }) => ({
    success: true,
    ...(await readPreview(requirePath(filePath, tabId), tabId, maxSize)),
  })),

  'file-drawer:rename': answerFailure(({ oldPath, newName = '', tabId }) => {
    const source = requirePath(oldPath, tabId)
    // A name with a folder in it differs from its base name: `sub/x.txt` gives `x.txt`. The dots
    // equal their own base name and have to be listed.
    if (!newName.trim() || newName !== path.basename(newName) || ['.', '..'].includes(newName)) {
      throw new Error('文件名无效')
    }
    // The new path is checked like the old one, because a name can be refused even in an allowed
    // folder.
    const newPath = requirePath(path.join(path.dirname(source), newName), tabId)
    // A rename may replace an existing file without a word, so a taken name has to be caught
    // beforehand.
    if (isTaken(newPath) && !isOnlyRespelled(source, newPath)) throw new Error('同名文件已存在')
    renameSync(source, newPath)
    return { success: true, newPath }
  }),
  'file-drawer:copy': answerFailure(async ({ filePath, tabId }) => {
    const source = requirePath(filePath, tabId)
    // Copying a named pipe would never end.
    if (!isFile(source)) throw new Error(`不是普通文件: ${source}`)
    const { dir, name, ext } = path.parse(source)
    // Tries names until one is free: for `notes.md` first `notes - 副本.md`, then `notes - 副本2.md`,
    // `notes - 副本3.md` and so on.
    for (let count = 1; ; count++) {
      const newPath = requirePath(path.join(dir, `${name} - 副本${count > 1 ? count : ''}${ext}`), tabId)
      if (isTaken(newPath)) continue
      // If the name gets taken after the check, the exclusive flag makes the copy fail and leaves
      // the other file as it is.
      await copyFile(source, newPath, constants.COPYFILE_EXCL)
      return { success: true, newPath }
    }
  }),
  'file-drawer:delete': answerFailure(async ({ filePath, tabId }) => {
    const target = requirePath(filePath, tabId)
    // `lstat` doesn't follow links, so a link to a folder is unlinked and the folder behind it
    // stays.
    if (lstatSync(target).isDirectory()) await rm(target, { recursive: true })
    else await unlink(target)
    return { success: true }
  }),
  'file-drawer:save-file': answerFailure(async ({ filePath, content, tabId = '' }) => {
    if (typeof content !== 'string') throw new Error('文件内容无效')
    const target = requirePath(filePath, tabId)
    // The folder is not made on the way.
    accessSync(path.dirname(target))
    // The turn goes by the canonical path, so that different spellings of a path count as one file
    // when saves overlap.
    await runWithPathSecuritySession(tabId, () =>
      inTurn(canonicalizePathForBoundary(target), () => writeAllowedFile(target, Buffer.from(content))),
    )
    return { success: true }
  }),

  'file-drawer:get-recent-files': answerFailure(
    ({ tabId = '' }) => ({ success: true, files: SystemConfigStore.getInstance().getRecentFiles(tabId) }),
    { fields: { files: [] } },
  ),
  'file-drawer:add-recent-file': answerFailure(({ tabId = '', filePath = '', action = 'write' }) =>
    SystemConfigStore.getInstance().upsertRecentFile(tabId, filePath, action)
      ? { success: true }
      : { success: true, skipped: true },
  ),
  'file-drawer:delete-recent-file': answerFailure(({ id }) => {
    if (typeof id !== 'number') throw new TypeError('缺少记录的 id')
    SystemConfigStore.getInstance().deleteRecentFile(id)
    return { success: true }
  }),
  'file-drawer:clear-recent-files': answerFailure(({ tabId = '' }) => {
    SystemConfigStore.getInstance().clearRecentFiles(tabId)
    return { success: true }
  }),
} satisfies Group

function requirePath(candidate: unknown, tabId = ''): string {
  // The candidate comes from the page and may be of any type, hence `unknown`. Callers must use
  // the returned path, not the one they passed in.
  const resolved = resolveAllowedFileDrawerPath(candidate, tabId)
  if (!resolved) throw new Error('路径不在允许的工作目录范围内')
  return resolved
}

/** A link whose target is gone takes its name too. */
function isTaken(target: string): boolean {
  // Only a missing entry gives undefined; other errors, such as a denied access, are still thrown.
  return lstatSync(target, { throwIfNoEntry: false }) !== undefined
}

/** Where letter case doesn't count, a file's new spelling seems to be taken by the file itself. */
function isOnlyRespelled(source: string, newPath: string): boolean {
  // Both conditions are needed. Equal letters alone may be two files where case counts, and an
  // equal inode alone may be two hard links. From `Notes.md` to `notes.md` on one file, both hold.
  // `newPath` must exist, which `isTaken` has established before.
  return source.toLowerCase() === newPath.toLowerCase() && lstatSync(source).ino === lstatSync(newPath).ino
}

/** Folders first, then what changed last. */
async function listFolder(folder: string): Promise<FolderEntry[]> {
  // An entry describes a link itself, so a link to a folder isn't listed as a folder.
  const entries = await readdir(folder, { withFileTypes: true })
  const items = await Promise.all(
    entries.map(async (entry) => {
      const entryPath = path.join(folder, entry.name)
      // Follows links for size and time. A file that has vanished or a link without target gets
      // zeros instead of spoiling the whole list.
      const status = await stat(entryPath).catch(() => undefined)
      return {
        name: entry.name,
        path: entryPath,
        isDirectory: entry.isDirectory(),
        size: status?.size ?? 0,
        modifiedTime: status?.mtimeMs ?? 0,
      }
    }),
  )
  // Each comparison counts only when the one before gives 0, so names decide between equal times.
  return items.sort(
    (a, b) =>
      Number(b.isDirectory) - Number(a.isDirectory) ||
      b.modifiedTime - a.modifiedTime ||
      a.name.localeCompare(b.name),
  )
}

async function readPreview(filePath: string, tabId: string, maxSize?: number): Promise<FilePreview> {
  if (isDirectory(filePath)) throw new Error('目录不能作为文件预览，请在项目目录中展开查看')
  // `await using` closes the file on every way out, errors included. Size and content come from
  // this one handle, so they belong to the same file even if the path is replaced meanwhile.
  await using file = await openAllowedFile(filePath, tabId)
  const { size, mtimeMs } = await file.stat()
  const about = { size, fileName: path.basename(filePath), modifiedTime: mtimeMs }
  const extension = path.extname(filePath).toLowerCase()

  // Pictures are read whole whatever `maxSize` says, since a part of one would be of no use as a
  // data URL.
  if (IMAGE_EXTENSION.test(extension)) {
    const mimeType = `image/${extension === '.jpg' ? 'jpeg' : extension.slice(1)}`
    const content = imageToDataUrl(await file.readFile(), extension)
    return { ...about, content, truncated: false, mimeType, isImage: true }
  }
  if (BINARY_EXTENSION.test(extension)) {
    return { ...about, content: '', truncated: false, mimeType: 'application/octet-stream', isBinary: true }
  }
  // A missing, zero or negative limit falls back to the default.
  const length = maxSize && maxSize > 0 ? maxSize : DEFAULT_PREVIEW_LENGTH
  // No character takes more than three bytes for each of its units.
  const bytes = await buffer(file.createReadStream({ end: Math.ceil(length) * 3, autoClose: false }))
  const content = bytes.toString('utf8').slice(0, length)
  return { ...about, content, truncated: size > length, mimeType: 'text/plain' }
}
