/*
 * Tests uploading, deleting and reading files on a real disk in a temporary home, and then the
 * operations that need a desktop. The first group is reached through `call`. The second is built
 * by `createDesktopFileOperations` around a stub shell, so no dialog opens and no clipboard
 * changes. Many expectations compare the exact error text, because that is what the user gets to
 * read.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { DesktopShell } from '#main/shell/desktop-shell.ts'
import { getUploadFolder } from '#main/utils/upload-files.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import { createDesktopFileOperations, fileOperations } from './files.ts'

const home = provideTemporaryHome()
const call = serveToPage(fileOperations)
/**
 * Holds the two bytes of `hi`, which the tests look for in the stored files.
 */
const dataUrl = 'data:text/plain;base64,aGk='

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => void vi.restoreAllMocks())

test('uploads are stored under free, harmless names', async () => {
  // Gives back the stored name or the error text, so that a single string can be compared. The
  // size is only what the caller claims, which lets a huge file be tested with two bytes of data.
  const upload = async (name: string, size = 2) => {
    const answer = await call('file:upload', { name, dataUrl, size, type: 'text/plain' })
    if (!answer.success) return answer.error
    expect(readFileSync(answer.file.path, 'utf8')).toBe('hi')
    expect(path.dirname(answer.file.path)).toBe(getUploadFolder())
    return answer.file.name
  }
  // Both uploads run at once and must still end up under different names, the number standing
  // before the extension.
  expect(await Promise.all([upload('report.pdf'), upload('report.pdf')])).toEqual([
    'report.pdf',
    'report (1).pdf',
  ])
  // Only the part after the last slash, `x:y?.txt`, is kept, and its colon and question mark
  // become underscores.
  expect(await upload('a/../../x:y?.txt')).toBe('x_y_.txt')
  expect(await upload('  ')).toBe('attachment')
  // 800 × 1024² is 838,860,800, so this is a single byte too many.
  expect(await upload('big', 838_860_801)).toBe('文件大小不能超过 800MB')

  // Exactly 30 × 1024² bytes, which is still accepted; one more is refused below. The blank name
  // is replaced by a default.
  const image = await call('image:upload', { name: ' ', dataUrl, size: 31_457_280 })
  expect(image).toMatchObject({ success: true, image: { name: 'image.png', dataUrl } })
  expect(await call('image:upload', { name: 'a', dataUrl, size: 31_457_281 })).toMatchObject({
    error: '图片大小不能超过 30MB',
  })
  expect(await call('image:upload', { name: 'new', dataUrl: 'hi', size: 1 })).toMatchObject({
    error: '无效的图片数据格式',
  })
  // Data that can't be read must not leave a file behind.
  expect(existsSync(path.join(getUploadFolder(), 'new'))).toBe(false)
})

test('only uploads can be deleted', async () => {
  const answer = await call('file:upload', { name: 'a.txt', dataUrl })
  const uploaded = answer.success ? answer.file.path : ''
  const other = path.join(home.folder, 'precious')
  mkdirSync(other)
  writeFileSync(path.join(other, 'file'), '')
  // A link inside the upload folder that leads out of it, so the place where a path seems to lie
  // proves nothing.
  const link = path.join(getUploadFolder(), 'link')
  symlinkSync(other, link)

  // In turn a folder elsewhere, a file reached through the link, a path climbing out of the upload
  // folder, and no path.
  for (const target of [other, path.join(link, 'file'), path.join(getUploadFolder(), '../..'), '']) {
    expect(await call('file:delete-temp', { path: target })).toEqual({
      success: false,
      error: '只能删除临时目录中的文件',
    })
  }
  expect(existsSync(path.join(other, 'file'))).toBe(true)
  expect(await call('file:delete-temp', { path: uploaded })).toEqual({ success: true })
  expect(existsSync(uploaded)).toBe(false)
  // Deleting a file that is already gone succeeds, as the wanted state is reached.
  expect(await call('file:delete-temp', { path: uploaded })).toEqual({ success: true })
})

test('pictures outside the allowed folders are read only when the user has picked them', async () => {
  const read = (target: string, userSelected?: boolean) => call('image:read', { path: target, userSelected })
  expect(await read(OUTSIDE_FILE)).toMatchObject({
    success: false,
    error: expect.stringContaining(OUTSIDE_FILE),
  })
  // The very file refused above is read once the request says that the user picked it.
  expect(await read(OUTSIDE_FILE, true)).toMatchObject({ success: true })
  SystemConfigStore.getInstance()
  // The user's choice doesn't open up everything: the settings database stays closed even then.
  expect(await read('~/.korvane/system-config.db', true)).toMatchObject({
    error: expect.stringContaining('禁止读取敏感文件'),
  })

  writeFileSync(path.join(home.folder, 'a.png'), 'hi')
  // `~` stands for the temporary home, and the type in the data URL follows the extension.
  expect(await read('~/a.png')).toEqual({ success: true, data: 'data:image/png;base64,aGk=' })
  expect(await read('~/b.png')).toEqual({ success: false, error: '图片文件不存在' })
})

test('the desktop saves, copies, opens and asks; closing a dialog is no failure', async () => {
  const target = path.join(home.folder, 'saved.png')
  let copied: Buffer | undefined
  // Holds just the parts of the shell that these operations use. Undefined from `selectFolder`
  // stands for a dialog that was closed.
  const shell = {
    selectFolder: vi.fn().mockResolvedValue(undefined),
    selectSavePath: vi.fn().mockResolvedValue(target),
    openPath: vi.fn().mockRejectedValue(new Error('no program')),
    clipboard: {
      writeImage: async (file: string) => {
        // The clipboard is handed a path, not bytes, so the content is taken during the call to be
        // compared later.
        copied = readFileSync(file)
      },
    },
  }
  const callDesktop = serveToPage(createDesktopFileOperations(shell as unknown as DesktopShell))

  expect(await callDesktop('dialog:select-folder')).toEqual({ success: false, canceled: true })
  expect(await callDesktop('image:save-as', { imageData: 'hi' })).toEqual({
    success: false,
    error: '无法解析图片数据',
  })
  expect(await callDesktop('image:save-as', { imageData: dataUrl })).toEqual({ success: true })
  expect(readFileSync(target, 'utf8')).toBe('hi')

  // `latin1` keeps `\x89` as one byte, where UTF-8 would make two of it and spoil the PNG
  // signature.
  const png = Buffer.from('\x89PNG rest', 'latin1')
  // A well-formed data URL isn't enough for copying; the text in this one is no picture.
  expect(await callDesktop('image:copy', { imageData: dataUrl })).toMatchObject({ error: '无法读取图片数据' })
  const imageData = `data:image/png;base64,${png.toString('base64')}`
  expect(await callDesktop('image:copy', { imageData })).toEqual({ success: true })
  expect(copied).toEqual(png)

  // The failure also carries the path with `~` replaced, so the caller can tell which place was
  // meant.
  expect(await callDesktop('shell:open-path', { filePath: '~/x' })).toEqual({
    success: false,
    error: 'no program',
    resolvedPath: path.join(home.folder, 'x'),
  })
})
