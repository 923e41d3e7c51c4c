/*
 * Checks the file drawer's operations on real files in a temporary home, which counts as an
 * allowed folder. `write` lays out the files and `call` sends the requests as the page would. The
 * tests cover the order of listings, the limits of previews, changes to files, the refusal of
 * paths outside the allowed folders, and the binding of a project folder, for which a stub takes
 * the gateway's place.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Gateway } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import { fileDrawerOperations } from './file-drawer.ts'

const home = provideTemporaryHome()
const call = serveToPage(fileDrawerOperations)
/**
 * The answer when `requirePath` turns a path down, the same for whichever operation asked.
 */
const refusal = { success: false, error: '路径不在允许的工作目录范围内' }

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())

/**
 * Makes the parent folders too. Without `content`, the file holds its own name.
 */
function write(name: string, content: string | Buffer = name): string {
  const file = path.join(home.folder, name)
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileSync(file, content)
  return file
}

test('a folder lists its folders first, then what changed last', async () => {
  const modified = (file: string, seconds: number) => utimesSync(file, seconds, seconds)
  modified(write('work/old.txt'), 100)
  modified(write('work/new.txt'), 300)
  modified(write('work/b.txt'), 200)
  modified(write('work/a.txt'), 200)
  write('work/folder/x')
  // Comes after the write, because a new entry changes the folder's own time. With 50 the folder
  // is the oldest item and must still be listed first.
  modified(path.join(home.folder, 'work/folder'), 50)
  // The link leads nowhere, so its size and time are given as 0, which puts it last.
  symlinkSync('gone', path.join(home.folder, 'work/link'))

  const answer = await call('file-drawer:read-dir', { dirPath: path.join(home.folder, 'work') })
  const items = answer.success ? answer.items : []
  // `a.txt` and `b.txt` have the same time, 200, so their names decide.
  expect(items.map(({ name }) => name)).toEqual(['folder', 'new.txt', 'a.txt', 'b.txt', 'old.txt', 'link'])
  expect(items.at(-1)).toMatchObject({ isDirectory: false, size: 0, modifiedTime: 0 })
})

test('a preview holds as much text as asked for, whole pictures, and nothing of other files', async () => {
  const preview = (name: string, content: string | Buffer, maxSize?: number) =>
    call('file-drawer:read-file', { filePath: write(name, content), maxSize })

  // Three units hold the two Chinese characters and the first half of the emoji, which takes two.
  // The text up to the emoji's end is 3 + 3 + 4 = 10 bytes, and all ten must be read for that half
  // to come out right.
  expect(await preview('a.md', '汉字😀 and more', 3)).toMatchObject({
    content: '汉字\ud83d',
    truncated: true,
  })
  expect(await preview('a.txt', 'short')).toMatchObject({
    content: 'short',
    size: 5,
    truncated: false,
    mimeType: 'text/plain',
    fileName: 'a.txt',
  })
  // Without `maxSize` the cut comes at 1024 ** 2 characters, half of this file.
  const long = await preview('long.log', 'x'.repeat(2 * 1024 ** 2))
  expect(long.success && [long.content.length, long.truncated]).toEqual([1024 ** 2, true])
  // A limit of 1 doesn't shorten a picture, and the extension is recognized in capitals.
  expect(await preview('a.SVG', '<svg/>', 1)).toMatchObject({
    content: 'data:image/svg+xml;base64,PHN2Zy8+',
    mimeType: 'image/svg',
    isImage: true,
  })
  expect(await preview('a.pdf', 'x')).toMatchObject({ content: '', isBinary: true, truncated: false })
  expect(await call('file-drawer:read-file', { filePath: home.folder })).toEqual({
    success: false,
    error: '目录不能作为文件预览，请在项目目录中展开查看',
  })
})

test('files are renamed, copied, saved and deleted where they lie', async () => {
  const notes = write('notes.md', 'text')
  const folder = home.folder
  const rename = (newName: string) => call('file-drawer:rename', { oldPath: notes, newName })
  // The blank names fail for being blank, those with a slash because they are more than a file
  // name. `..` needs a check of its own.
  for (const newName of ['', ' ', '..', 'sub/x.txt', '../x']) {
    expect(await rename(newName)).toEqual({ success: false, error: '文件名无效' })
  }
  write('taken.md')
  expect(await rename('taken.md')).toEqual({ success: false, error: '同名文件已存在' })

  const copy = () => call('file-drawer:copy', { filePath: notes })
  expect(await copy()).toEqual({ success: true, newPath: path.join(folder, 'notes - 副本.md') })
  // The first copy carries no number, so the second one starts with 2.
  expect(await copy()).toEqual({ success: true, newPath: path.join(folder, 'notes - 副本2.md') })
  expect(await call('file-drawer:copy', { filePath: folder })).toMatchObject({ success: false })

  expect(await rename('renamed.md')).toEqual({ success: true, newPath: path.join(folder, 'renamed.md') })
  // The rename has just moved this file away, so saving creates it again under its old path.
  expect(await call('file-drawer:save-file', { filePath: notes, content: 'new' })).toEqual({ success: true })
  expect(readFileSync(notes, 'utf8')).toBe('new')
  const missingFolder = path.join(folder, 'missing/a.txt')
  expect(await call('file-drawer:save-file', { filePath: missingFolder, content: '' })).toMatchObject({
    success: false,
  })
  // Content that is absent is refused, whereas an empty text would be a valid file.
  expect(await call('file-drawer:save-file', { filePath: notes })).toEqual({
    success: false,
    error: '文件内容无效',
  })

  // A folder with something in it, so that deleting has to reach all levels.
  write('sub/deep/x')
  for (const filePath of [notes, path.join(folder, 'sub')]) {
    expect(await call('file-drawer:delete', { filePath })).toEqual({ success: true })
    expect(existsSync(filePath)).toBe(false)
  }
})

test('nothing outside the allowed folders is reached, through links neither', async () => {
  const link = path.join(home.folder, 'link')
  symlinkSync(OUTSIDE_FILE, link)
  // Lies within the home folder and is refused nevertheless, as the app keeps its settings there.
  const database = path.join(home.folder, '.korvane/system-config.db')
  SystemConfigStore.getInstance()

  // The link itself is in an allowed folder but its target isn't. A blank or absent path gets the
  // same refusal and no error of another kind.
  for (const filePath of [OUTSIDE_FILE, link, database, ' ', undefined]) {
    expect(await call('file-drawer:read-file', { filePath })).toEqual(refusal)
    expect(await call('file-drawer:save-file', { filePath, content: 'x' })).toEqual(refusal)
    expect(await call('file-drawer:delete', { filePath })).toEqual(refusal)
    expect(await call('file-drawer:copy', { filePath })).toEqual(refusal)
    expect(await call('file-drawer:check-file', { filePath })).toMatchObject({ allowed: false })
  }
  // The source is allowed here; it is the new name that is refused, so both ends of a rename are
  // checked.
  expect(await call('file-drawer:rename', { oldPath: write('a'), newName: 'scheduled-tasks.db' })).toEqual(
    refusal,
  )
  // A file that may not be recorded is skipped and reported as a success.
  expect(await call('file-drawer:add-recent-file', { filePath: link })).toEqual({
    success: true,
    skipped: true,
  })
})

test('binding a project folder ends the runtime of the tab, whose next one works there', async () => {
  const store = SystemConfigStore.getInstance()
  store.saveTabConfig(createTabConfig('tab-1'))
  const openTab = { boundFolder: undefined }
  // Only the first call fails; later ones return undefined. The first binding has to succeed in
  // spite of it.
  const destroySessionRuntime = vi.fn().mockRejectedValueOnce(new Error('busy'))
  const gateway = { getTabManager: () => ({ getTab: () => openTab }), destroySessionRuntime }
  setGlobalGatewayInstance(gateway as unknown as Gateway)
  const error = vi.spyOn(console, 'error').mockReturnValue()

  const bind = (boundFolder: string | null) =>
    call('file-drawer:set-bound-folder', { tabId: 'tab-1', boundFolder })
  const project = path.dirname(write('project/file'))
  expect(await bind(path.join(project, 'file'))).toEqual({
    success: false,
    error: '项目目录不存在、不是文件夹，或不符合当前运行模式的目录限制',
  })
  // A refused folder is noticed before anything changes, so the running session goes on.
  expect(destroySessionRuntime).not.toHaveBeenCalled()

  expect(await bind(project)).toEqual({ success: true, boundFolder: project })
  expect(error).toHaveBeenCalledOnce()
  // The open tab is an object apart from the stored configuration and needs the new folder as
  // well.
  expect(openTab.boundFolder).toBe(project)
  expect(await call('file-drawer:get-bound-folder', { tabId: 'tab-1' })).toEqual({
    success: true,
    boundFolder: project,
  })
  expect(await bind(null)).toEqual({ success: true, boundFolder: null })
  expect(destroySessionRuntime.mock.calls).toEqual([['tab-1'], ['tab-1']])
  // The gateway slot is global, so the stub must not stay behind after the test.
  setGlobalGatewayInstance(undefined)
  vi.restoreAllMocks()
})
