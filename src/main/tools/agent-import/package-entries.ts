import type { Entry } from '@zip.js/zip.js'
import { LEFT_OUT_FOLDERS, MAX_PACKAGE_FILES } from '#main/tools/agent-export/agent-package.ts'

const FILES = ['agent.json', 'memory.md', 'session.json', 'turn-count.json']
const FOLDERS = ['skills', 'session', 'project-directory']

/** They are read in one go, which may take neither long nor much memory. */
const SMALL_FILES = [
  'agent.json',
  'memory.md',
  'turn-count.json',
  'session/manifest.json',
  'session/turn-count.json',
]
const MAX_SMALL_FILE = 16 * 1024 ** 2

const FILE_TYPE_BITS = 0o170000
const FILE = 0o100000
const FOLDER = 0o040000

const GIGABYTE = 1024 ** 3
/** Texts shrink to a tenth, sometimes to a fiftieth. */
const MAX_EXPANSION = 200

const STRANGE_SIZE = '解压失败：压缩包的内容大小异常'

/** What an archive may hold in all. Throws once it is too much. */
export class ArchiveSize {
  readonly #archiveBytes: number
  readonly #freeBytes: number
  #files = 0
  #compressed = 0
  #bytes = 0

  constructor(archiveBytes: number, freeBytes: number) {
    this.#archiveBytes = archiveBytes
    this.#freeBytes = freeBytes
  }

  add({ compressedSize, uncompressedSize }: Entry): void {
    this.#files++
    this.#compressed += compressedSize
    this.#bytes += uncompressedSize
    if (this.#files > MAX_PACKAGE_FILES)
      throw new Error(`解压失败：压缩包中的文件超过 ${MAX_PACKAGE_FILES} 个`)
    const isBloated = this.#bytes > GIGABYTE && this.#bytes > this.#archiveBytes * MAX_EXPANSION
    // Files that share their data can grow without end.
    const isShared = this.#compressed > this.#archiveBytes
    if (isBloated || isShared) throw new Error(STRANGE_SIZE)
    if (this.#bytes > this.#freeBytes) throw new Error('解压失败：磁盘空间不足')
  }

  get bytes(): number {
    return this.#bytes
  }
}

/** Where an entry belongs, as the parts of its path. Nothing for what no package needs. Throws for what leads out. */
export function findEntryPlace(entry: Entry): string[] | undefined {
  const { filename, unixMode = 0, directory, uncompressedSize } = entry
  const type = unixMode & FILE_TYPE_BITS
  const isOrdinary = type === 0 || type === (directory ? FOLDER : FILE)
  // Some Windows programs write backslashes.
  const path = filename.replaceAll('\\', '/')
  const parts = path.split('/').filter((part) => part !== '' && part !== '.')
  const isInside =
    !path.startsWith('/') &&
    !/^[a-z]:/i.test(path) &&
    !parts.some(
      (part) => part === '..' || part.includes('\0') || (process.platform === 'win32' && part.includes(':')),
    )
  if (!isOrdinary || !isInside)
    throw new Error(`解压失败：压缩包包含不安全的路径 ${JSON.stringify(filename)}`)
  if (uncompressedSize > MAX_SMALL_FILE && SMALL_FILES.includes(parts.join('/')))
    throw new Error(STRANGE_SIZE)

  const [root = '', ...rest] = parts
  const folders = directory ? rest : rest.slice(0, -1)
  const isWanted = rest.length > 0 ? FOLDERS.includes(root) : !directory && FILES.includes(root)
  return isWanted && !folders.some((part) => LEFT_OUT_FOLDERS.includes(part)) ? parts : undefined
}
