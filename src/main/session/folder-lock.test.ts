/*
 * Starts a write that ends only on its signal and one that ends by itself, in separate folders,
 * and checks that finishFolderTasks waits for both.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { finishFolderTasks, withFolderLock } from './folder-lock.ts'

test('the end of the host waits for what is being written, and has the rest given up', async () => {
  const root = mkdtempSync(path.join(tmpdir(), 'korvane-lock-'))
  const ended: string[] = []
  const write = async (name: string, work: (awaited: AbortSignal) => Promise<unknown>) =>
    withFolderLock(path.join(root, name), async (awaited) => {
      await work(awaited)
      ended.push(name)
    })
  // Would loop forever if finishFolderTasks did not ask for this folder too.
  void write('compaction', async (awaited) => {
    while (!awaited.aborted) await delay(1)
  })
  void write('answer', () => delay(20))
  await finishFolderTasks()
  // Sorted, because the order of ending does not matter.
  expect(ended.sort()).toEqual(['answer', 'compaction'])
  rmSync(root, { recursive: true })
})
