import { statSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { syncToDisk } from '#main/base/durable-files.ts'
import { isDirectory } from '#main/base/files.ts'
import { getManifestFile } from './history-shards.ts'

/**
 * Other versions of a history lie beside its folder: a new one until it is put in place, the old one until it is
 * removed. The manifest is written last and removed first, so a version that has one is whole.
 */
const SIBLING_SUFFIX = /^\.[a-z]+-\d+-(\d+)$/
const CONVERSION = /\.migrating-\d+-\d+$/

function getSibling(folder: string, purpose: string): string {
  return `${folder}.${purpose}-${process.pid}-${Date.now()}`
}

/** The newest first. */
async function findSiblings(folder: string): Promise<string[]> {
  const parent = path.dirname(folder)
  if (!isDirectory(parent)) return []
  const own = path.basename(folder)
  const siblings = (await readdir(parent)).flatMap((name) => {
    const time = name.startsWith(own) && SIBLING_SUFFIX.exec(name.slice(own.length))?.[1]
    return time ? [{ time: Number(time), sibling: path.join(parent, name) }] : []
  })
  return siblings.sort((a, b) => b.time - a.time).map(({ sibling }) => sibling)
}

/** Lends a new sibling of a history folder. It is removed afterwards unless it was put in the folder's place. */
export async function withSibling<T>(
  folder: string,
  purpose: string,
  task: (sibling: string) => Promise<T>,
): Promise<T> {
  for (const leftover of await findSiblings(folder)) {
    // Must not be taken for the latest version if this replacement is broken off too.
    await rm(getManifestFile(leftover), { force: true })
    await rm(leftover, { recursive: true, force: true }).catch(() => {})
  }
  const sibling = getSibling(folder, purpose)
  try {
    await mkdir(sibling)
    return await task(sibling)
  } finally {
    await removeWhole(sibling).catch(() => {})
  }
}

/** The old version goes only when the new one is in place: after any failure one of them is found again. */
export async function putInPlace(sibling: string, folder: string): Promise<void> {
  const replaced = getSibling(folder, 'replaced')
  await syncToDisk(sibling)
  await rename(folder, replaced)
  await rename(sibling, folder)
  await syncToDisk(path.dirname(folder))
  await removeWhole(replaced).catch(() => {})
}

/** Brings back a history whose replacement was broken off. False when there is none. */
export async function recoverFolder(folder: string): Promise<boolean> {
  for (const sibling of await findSiblings(folder)) {
    // A conversion is made anew: the older file is still there, and an older version may have added to it since.
    if (CONVERSION.test(sibling) || !statSync(getManifestFile(sibling), { throwIfNoEntry: false })) continue
    await rm(folder, { recursive: true, force: true })
    await rename(sibling, folder)
    return true
  }
  return false
}

/** A crash leaves either the whole history or none of it. */
export async function removeHistoryFolder(folder: string): Promise<void> {
  for (const leftover of await findSiblings(folder)) await removeWhole(leftover)
  if (!isDirectory(folder)) return
  const replaced = getSibling(folder, 'replaced')
  await rename(folder, replaced)
  await removeWhole(replaced)
}

async function removeWhole(folder: string): Promise<void> {
  await rm(getManifestFile(folder), { force: true })
  await rm(folder, { recursive: true, force: true })
}
