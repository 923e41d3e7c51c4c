import { accessSync, constants, lstatSync, statSync } from 'node:fs'
import path from 'node:path'

/** What a relative word names in the folder, when a link leads there. */
export function findLinkedFile(folder: string, word: string): 'program' | 'other' | undefined {
  if (path.isAbsolute(word)) return undefined
  try {
    let target = folder
    for (const name of word.split('/')) {
      target = path.join(target, name)
      const status = lstatSync(target, { throwIfNoEntry: false })
      if (!status) return undefined
      if (status.isSymbolicLink()) return isProgram(path.join(folder, word)) ? 'program' : 'other'
    }
  } catch {
    // No file can have such a name.
  }
  return undefined
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false
  }
}
