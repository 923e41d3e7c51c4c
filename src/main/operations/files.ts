/*
 * Reads, stores, deletes and copies files and images in two groups of operations: one that works
 * on the file system alone, and one built around a desktop shell for dialogs, the clipboard and
 * the file manager. Image and upload data arrive as data URLs and are decoded to bytes before
 * anything is written. Reading an image passes a path check, then a file check, then the read.
 * Dialog operations share one answer for a choice the user did not make.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { isFile, safeRemove } from '#main/base/files.ts'
import { canonicalizePathForBoundary, expandHomePath, isPathInsideBoundary } from '#main/base/paths.ts'
import type { DesktopShell } from '#main/shell/desktop-shell.ts'
import { decodeDataUrl, imageToDataUrl } from '#main/utils/data-url.ts'
import {
  assertPathAllowed,
  assertUserSelectedPathAllowed,
  openAllowedFile,
} from '#main/utils/path-security.ts'
import { getUploadFolder, storeUpload } from '#main/utils/upload-files.ts'
import { MAX_FILE_SIZE_MB, MAX_IMAGE_SIZE_MB } from '#shared/constants/upload-limits.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { Canceled } from '#types/operations/files.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

const imageLogger = createLogger('Upload Image')
const fileLogger = createLogger('Upload File')
const deletionLogger = createLogger('Delete Temp File')

const CANCELED: Canceled = { success: false, canceled: true }
const ZIP_FILTERS = [{ name: 'ZIP', extensions: ['zip'] }]
const IMAGE_FILTERS = [
  { name: '图片', extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp'] },
  { name: '所有文件', extensions: ['*'] },
]
/**
 * Compared with the first four bytes of an image to be copied, so a JPEG, for example, is refused
 * before a temporary folder is made.
 */
const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47])

export const fileOperations = {
  'image:read': answerFailure(async ({ path: given = '', userSelected = false, tabId = '' }) => {
    // A path the user picked is checked without a tab, other paths together with the tab that
    // asks. The result is not used, so a check can refuse only by throwing, and it does so before
    // the disk is searched for the file.
    if (userSelected) assertUserSelectedPathAllowed(given)
    else assertPathAllowed(given, tabId)
    // The home shorthand must be expanded first: path.resolve would take a leading ~ for a folder
    // name under the working directory.
    const image = path.resolve(expandHomePath(given))
    if (!isFile(image)) throw new Error('图片文件不存在')
    const bytes = userSelected ? await readFile(image) : await readAllowedFile(image, tabId)
    return { success: true, data: imageToDataUrl(bytes, path.extname(image)) }
  }),
  'image:upload': answerFailure(
    ({ name = '', dataUrl = '', size = 0 }) => {
      // A size exactly at the limit passes: with a limit of 5, 5,242,880 bytes would be accepted
      // and 5,242,881 refused.
      if (size > MAX_IMAGE_SIZE_MB * 1024 ** 2) throw new Error(`图片大小不能超过 ${MAX_IMAGE_SIZE_MB}MB`)
      const bytes = decodeDataUrl(dataUrl)
      if (!bytes) throw new Error('无效的图片数据格式')
      // The answer uses the name that storeUpload gives back, as both id and name, not the one
      // that was sent in.
      const { fileName, filePath } = storeUpload(bytes, name, 'image.png')
      imageLogger.info('图片上传成功:', filePath)
      return { success: true, image: { id: fileName, path: filePath, name: fileName, size, dataUrl } }
    },
    { logText: '上传失败:', logger: imageLogger },
  ),
  'file:upload': answerFailure(
    ({ name = '', dataUrl = '', size = 0, type = '' }) => {
      if (size > MAX_FILE_SIZE_MB * 1024 ** 2) throw new Error(`文件大小不能超过 ${MAX_FILE_SIZE_MB}MB`)
      const bytes = decodeDataUrl(dataUrl)
      if (!bytes) throw new Error('无效的文件数据格式')
      const { fileName, filePath } = storeUpload(bytes, name)
      fileLogger.info('文件上传成功:', filePath)
      return { success: true, file: { id: fileName, path: filePath, name: fileName, size, type } }
    },
    { logText: '上传失败:', logger: fileLogger },
  ),
  'file:delete-temp': answerFailure(
    ({ path: target = '' }) => {
      // Both paths are brought into canonical form, so that different spellings of one place
      // compare alike.
      const uploads = canonicalizePathForBoundary(getUploadFolder())
      if (!isPathInsideBoundary(canonicalizePathForBoundary(target), uploads)) {
        throw new Error('只能删除临时目录中的文件')
      }
      // The log line depends on what safeRemove reports; the answer is success either way.
      if (safeRemove(target)) deletionLogger.info('删除成功:', target)
      return { success: true }
    },
    { logText: '删除失败:', logger: deletionLogger },
  ),
} satisfies Group

/** What only the window can offer: it needs the desktop that the window is on. */
export const createDesktopFileOperations = (shell: DesktopShell) =>
  ({
    'image:save-as': answerFailure(async ({ imageData, fileName }) => {
      const defaultPath = fileName || 'image.png'
      const target = await shell.selectSavePath({ defaultPath, filters: IMAGE_FILTERS })
      // The dialog comes before the decoding, so bad image data is reported only once a place was
      // picked.
      if (!target) return CANCELED
      const bytes = decodeDataUrl(imageData)
      if (!bytes) throw new Error('无法解析图片数据')
      await writeFile(target, bytes)
      return { success: true }
    }),
    'image:copy': answerFailure(async ({ imageData }) => {
      const bytes = decodeDataUrl(imageData)
      // Data that could not be decoded ends here too: the optional call gives undefined, which is
      // negated to true. Fewer than four bytes can't equal the signature either.
      if (!bytes?.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) throw new Error('无法读取图片数据')
      const folder = mkdtempSync(path.join(tmpdir(), 'korvane-clipboard-'))
      try {
        const image = path.join(folder, 'image.png')
        await writeFile(image, bytes)
        // Must be awaited, or the finally block would delete the file while it may still be
        // needed.
        await shell.clipboard.writeImage(image)
        return { success: true }
      } finally {
        // With force, a folder that is already gone raises no error that would replace the outcome
        // of the copy.
        rmSync(folder, { recursive: true, force: true })
      }
    }),

    'shell:open-path': async ({ filePath = '' }) => {
      // Worked out before the try, so that success and failure alike can name the path that was
      // tried.
      const resolvedPath = expandHomePath(filePath)
      try {
        await shell.openPath(resolvedPath)
        return { success: true, resolvedPath }
      } catch (error) {
        return { success: false, error: getErrorMessage(error), resolvedPath }
      }
    },
    'shell:show-item-in-folder': answerFailure(async ({ filePath = '' }) => {
      await shell.revealInFileManager(expandHomePath(filePath))
      return { success: true }
    }),

    'dialog:select-folder': answerFailure(async () => answerChoice(await shell.selectFolder())),
    'dialog:save-file': answerFailure(async ({ defaultName }) =>
      answerChoice(await shell.selectSavePath({ defaultPath: defaultName, filters: ZIP_FILTERS })),
    ),
    'dialog:open-zip': answerFailure(async () => {
      // Only the first selected file counts. An empty list leaves archive undefined, which
      // answerChoice turns into a cancellation.
      const [archive] = await shell.selectFiles({ filters: ZIP_FILTERS })
      return answerChoice(archive)
    }),
  }) satisfies Group

/**
 * An empty text counts as no choice, just like undefined.
 */
function answerChoice(chosen: string | undefined) {
  return chosen ? { success: true as const, path: chosen } : CANCELED
}

async function readAllowedFile(target: string, tabId: string): Promise<Buffer> {
  await using file = await openAllowedFile(target, tabId)
  // The await is needed: the file is disposed of when the function ends, and the read has to
  // finish before that. It is also disposed of when the read throws.
  return await file.readFile()
}
