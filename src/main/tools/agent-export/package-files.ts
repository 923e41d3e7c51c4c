import { readdirSync, realpathSync, statSync } from 'node:fs'
import path from 'node:path'
import { isDirectory } from '#main/base/files.ts'
import { canonicalizePathForBoundary } from '#main/base/paths.ts'
import { findOwnDatabases, isSensitiveFile } from '#main/base/sensitive-files.ts'
import { LEFT_OUT_FOLDERS, MAX_PACKAGE_FILES } from './agent-package.ts'

/** A file or folder and its place in the package. */
export interface PackageContent {
  name: string
  source: string
}

export interface PackageFile extends PackageContent {
  size: number
  mode: number
  modifiedAt: Date
  /** Stands for itself only when it is empty. */
  isFolder: boolean
}

/** Links are followed. `skipped` are the real paths of what must stay out. */
export function findPackageFiles(
  contents: PackageContent[],
  skipped: string[],
  onFile: () => void = () => {},
): PackageFile[] {
  const excluded = { skipped, databases: findOwnDatabases() }
  const files: PackageFile[] = []
  for (const content of contents) {
    for (const file of findFiles(content, excluded, [])) {
      onFile()
      if (files.push(file) > MAX_PACKAGE_FILES)
        throw new Error(`文件过多，最多可导出 ${MAX_PACKAGE_FILES} 个文件`)
    }
  }
  return files
}

/** `parents`, by their real paths, keep a link that leads back to one of them from being followed for ever. */
function* findFiles(
  { name, source }: PackageContent,
  excluded: { skipped: string[]; databases: string[] },
  parents: readonly string[],
): Generator<PackageFile> {
  const status = readStatus(source)
  // Rather than leave out a file that such a name hides from us.
  if (!status && source.includes('\uFFFD')) throw new Error(`文件名不是 UTF-8 编码，无法导出: ${source}`)
  // A link to nothing, or something to talk to instead of a file.
  if (!status?.isFile() && !status?.isDirectory()) return
  const realPath = realpathSync(source)
  if (parents.includes(realPath) || excluded.skipped.includes(realPath)) return
  if (isSensitiveFile(source, canonicalizePathForBoundary(realPath), excluded.databases)) return
  const { size, mode, mtime: modifiedAt } = status
  if (status.isFile()) {
    yield { name, source, size, mode, modifiedAt, isFolder: false }
    return
  }
  const children = readdirSync(source)
  if (children.length === 0) yield { name, source, size: 0, mode, modifiedAt, isFolder: true }
  const childParents = [...parents, realPath]
  for (const child of children) {
    const childSource = path.join(source, child)
    if (LEFT_OUT_FOLDERS.includes(child) && isDirectory(childSource)) continue
    yield* findFiles({ name: `${name}/${child}`, source: childSource }, excluded, childParents)
  }
}

function readStatus(source: string) {
  try {
    return statSync(source, { throwIfNoEntry: false })
  } catch (error) {
    // Links that only lead to each other.
    if ((error as NodeJS.ErrnoException).code === 'ELOOP') return undefined
    throw error
  }
}
