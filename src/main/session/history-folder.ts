import { statSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { renameFolder, syncToDisk } from '#main/base/durable-files.ts'
import { isDirectory } from '#main/base/files.ts'
import { getManifestFile } from './history-shards.ts'

/**
 * Other versions of a history lie beside its folder: a new one until it is put in place, the old one until it is
 * removed. The manifest is written last and removed first, so a version that has one is whole.
 */
const SIBLING = /^(.+\.session)\.([a-z]+)-\d+-(\d+)$/
const CONVERSION = 'migrating'

interface Sibling {
  /** The history folder that it is a version of. */
  folder: string
  sibling: string
  purpose: string
  time: number
}

/** Folders whose next version is being written, and which are whole until it takes their place. */
const foldersInRewrite = new Set<string>()

export function isInRewrite(folder: string): boolean {
  return foldersInRewrite.has(folder)
}

function getSibling(folder: string, purpose: string): string {
  return `${folder}.${purpose}-${process.pid}-${Date.now()}`
}

/** The versions that lie beside the histories of a folder, the newest first. */
export async function findSiblings(sessionDir: string): Promise<Sibling[]> {
  if (!isDirectory(sessionDir)) return []
  const siblings = (await readdir(sessionDir)).flatMap((name) => {
    const [, folder, purpose, time] = SIBLING.exec(name) ?? []
    if (!folder || !purpose) return []
    return {
      folder: path.join(sessionDir, folder),
      sibling: path.join(sessionDir, name),
      purpose,
      time: Number(time),
    }
  })
  return siblings.sort((a, b) => b.time - a.time)
}

export async function findSiblingsOf(folder: string): Promise<Sibling[]> {
  return (await findSiblings(path.dirname(folder))).filter((sibling) => sibling.folder === folder)
}

/** What a broken-off rewrite left behind must not be taken for the latest version. */
export async function removeLeftovers(folder: string): Promise<void> {
  for (const { sibling } of await findSiblingsOf(folder)) {
    await rm(getManifestFile(sibling), { force: true })
    await rm(sibling, { recursive: true, force: true }).catch(() => {})
  }
}

/** Lends a new sibling of a history folder. It is removed afterwards unless it was put in the folder's place. */
export async function withSibling<T>(
  folder: string,
  purpose: string,
  task: (sibling: string) => Promise<T>,
): Promise<T> {
  await removeLeftovers(folder)
  const sibling = getSibling(folder, purpose)
  foldersInRewrite.add(folder)
  try {
    await mkdir(sibling)
    return await task(sibling)
  } finally {
    foldersInRewrite.delete(folder)
    await removeWhole(sibling).catch(() => {})
  }
}

/** The old version goes only when the new one is in place: after any failure one of them is found again. */
export async function putInPlace(sibling: string, folder: string): Promise<void> {
  const replaced = getSibling(folder, 'replaced')
  await syncToDisk(sibling)
  await renameFolder(folder, replaced)
  await renameFolder(sibling, folder)
  await syncToDisk(path.dirname(folder))
  await removeWhole(replaced).catch(() => {})
}

/** Brings back a history whose replacement was broken off. False when there is none. */
export async function recoverFolder(folder: string): Promise<boolean> {
  for (const { sibling, purpose } of await findSiblingsOf(folder)) {
    // A conversion is made anew: the older file is still there, and an older version may have added to it since.
    if (purpose === CONVERSION || !statSync(getManifestFile(sibling), { throwIfNoEntry: false })) continue
    await rm(folder, { recursive: true, force: true })
    await rename(sibling, folder)
    return true
  }
  return false
}

/** A crash leaves either the whole history or none of it. */
export async function removeHistoryFolder(folder: string): Promise<void> {
  for (const { sibling } of await findSiblingsOf(folder)) await removeWhole(sibling)
  if (!isDirectory(folder)) return
  const replaced = getSibling(folder, 'replaced')
  await renameFolder(folder, replaced)
  await removeWhole(replaced)
}

async function removeWhole(folder: string): Promise<void> {
  await rm(getManifestFile(folder), { force: true })
  await rm(folder, { recursive: true, force: true })
}
