/*
 * Checks the memory files on disk in a temporary home: creating, limiting, linking and deleting
 * them, and changing one from several callers at once. Tests that pass no tab work on the main
 * memory.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import {
  changeMemory,
  createTabMemoryFile,
  deleteTabMemoryFile,
  getMemoryContent,
  getMemoryFilePath,
  MAX_MEMORY_LENGTH,
  MEMORY_TEMPLATE,
  readMemory,
  writeMemory,
} from './memory-files.ts'

provideTemporaryHome()

test('a memory begins with the template, is cut to its limit and leaves no temporary file', async () => {
  expect(MEMORY_TEMPLATE).toHaveLength(262)
  expect(await getMemoryContent('default')).toBe(MEMORY_TEMPLATE)
  // One character over the limit, so exactly one must be cut.
  await writeMemory('x'.repeat(MAX_MEMORY_LENGTH + 1))
  expect(await readMemory()).toHaveLength(MAX_MEMORY_LENGTH)
  expect(readdirSync(path.dirname(getMemoryFilePath()))).toEqual(['memory.md'])
})

test('a tab has the file that its row names, and loses it when it is closed', async () => {
  SystemConfigStore.getInstance().saveTabConfig(createTabConfig('tab-1', { memoryFile: 'memory-tab-1.md' }))
  await createTabMemoryFile('tab-1', 'memory-tab-1.md')
  await writeMemory('own', 'tab-1')
  expect(await getMemoryContent('tab-1')).toBe('own')
  // Without a row there is no file name, so the main memory is read and made from the template.
  // That is why memory.md remains after the tab's own file is deleted.
  expect(await getMemoryContent('task-tab-without-row')).toBe(MEMORY_TEMPLATE)
  await deleteTabMemoryFile('tab-1')
  expect(readdirSync(path.dirname(getMemoryFilePath()))).toEqual(['memory.md'])
  // Deleting a file that is already gone must not throw.
  await deleteTabMemoryFile('tab-1')
})

test('a memory that is kept elsewhere stays there', async () => {
  const file = getMemoryFilePath()
  await writeMemory('old')
  renameSync(file, `${file}.elsewhere`)
  symlinkSync(`${file}.elsewhere`, file)
  // The write has to follow the link; replacing the link itself would leave "old" in the real
  // file.
  await writeMemory('new')
  expect(readFileSync(`${file}.elsewhere`, 'utf8')).toBe('new')
})

test('a memory that cannot be read is never written over; the prompt gets the template', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const file = getMemoryFilePath()
  rmSync(file, { force: true })
  // A folder in the file's place makes reading fail with something other than ENOENT, the one
  // error that leads to a new file from the template.
  mkdirSync(file, { recursive: true })
  await expect(readMemory()).rejects.toThrow('EISDIR')
  expect(await getMemoryContent()).toBe(MEMORY_TEMPLATE)
  expect(readdirSync(file)).toEqual([])
  rmSync(file, { recursive: true })
})

test('changes of one memory never overlap, and a failed one lets the next begin', async () => {
  await writeMemory('')
  const add = (fact: string) =>
    changeMemory(undefined, async (memory) => {
      // The wait lies between reading and writing. Without turns, "a" and "b" would both start
      // from the empty memory and one would be lost; in turn they give "ab".
      await new Promise((resolve) => setTimeout(resolve, 5))
      if (fact === 'broken') throw new Error('no model')
      return memory + fact
    })
  const results = await Promise.allSettled([add('a'), add('broken'), add('b')])
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  expect(readFileSync(getMemoryFilePath(), 'utf8')).toBe('ab')
})
