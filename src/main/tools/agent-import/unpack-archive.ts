import {
  closeSync,
  createWriteStream,
  fstatSync,
  mkdirSync,
  openSync,
  readSync,
  statfsSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { Transform, Writable } from 'node:stream'
import { crc32, inflateRawSync } from 'node:zlib'
import {
  configure,
  type Entry,
  ERR_INVALID_PASSWORD,
  type FileEntry,
  Reader,
  Uint8ArrayWriter,
  ZipReader,
} from '@zip.js/zip.js'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { ArchiveSize, findEntryPlace } from './package-entries.ts'

/** Inflated in one go, in half the time that a stream takes. */
const MAX_SMALL_FILE = 1024 * 1024
const DEFLATE = 8
const CHINESE = new TextDecoder('gb18030')

// This is a thread of its own already.
configure({ useWebWorkers: false })

/** Reads at once: the library's own ways to a file wait several milliseconds for every part. */
class ArchiveReader extends Reader<number> {
  readonly #file: number

  constructor(file: number) {
    super(file)
    this.#file = file
    this.size = fstatSync(file).size
  }

  override async readUint8Array(index: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
    const bytes = new Uint8Array(length)
    return bytes.subarray(0, readSync(this.#file, bytes, 0, length, index))
  }
}

export interface UnpackOptions {
  archive: string
  folder: string
  password: string | undefined
  onSize: (bytes: number) => void
  onBytes: (count: number) => void
}

/** Writes what belongs to a package into the folder, and nothing at all when any part of the archive is suspicious. */
export async function unpackArchive(options: UnpackOptions): Promise<void> {
  const { archive, password } = options
  await explainFailure(password, async () => {
    const file = openSync(archive, 'r')
    try {
      const reader = new ArchiveReader(file)
      const manifest = await checkContents(reader, options)
      // A wrong password shows at once.
      if (manifest) await unpackEntry(manifest, options)
      // Read anew, as the library needs many kilobytes for each entry that is kept.
      for await (const entry of readEntries(reader)) await unpackEntry(entry, options)
    } finally {
      closeSync(file)
    }
  })
}

function readEntries(reader: ArchiveReader): AsyncGenerator<Entry> {
  return new ZipReader(reader).getEntriesGenerator({
    // What is unsafe in a name is told by `findEntryPlace`, which also reads the ways of Windows.
    filenameValidation: 'tolerant',
    // On a Chinese Windows, older versions let 7-Zip write the names.
    decodeText: (bytes, encoding) => (encoding === 'cp437' ? CHINESE.decode(bytes) : undefined),
  })
}

/** Answers the entry of the package's manifest. */
async function checkContents(
  reader: ArchiveReader,
  { folder, password, onSize, onBytes }: UnpackOptions,
): Promise<Entry | undefined> {
  const { bavail, bsize } = statfsSync(folder)
  const size = new ArchiveSize(reader.size, bavail * bsize)
  let manifest: Entry | undefined
  for await (const entry of readEntries(reader)) {
    onBytes(0)
    size.add(entry)
    if (!findEntryPlace(entry)) continue
    if (entry.encrypted && !password) throw new Error('解压失败：文件有密码保护，请输入密码')
    if (entry.filename === 'agent.json') manifest = entry
  }
  onSize(size.bytes)
  return manifest
}

async function unpackEntry(entry: Entry, { folder, password, onBytes }: UnpackOptions): Promise<void> {
  const place = findEntryPlace(entry)
  if (!place) return
  const target = path.join(folder, ...place)
  if (entry.directory) mkdirSync(target, { recursive: true })
  else await unpackFile(entry, target, password, onBytes)
}

async function unpackFile(
  entry: FileEntry,
  target: string,
  password: string | undefined,
  onBytes: (count: number) => void,
): Promise<void> {
  mkdirSync(path.dirname(target), { recursive: true })
  // What only its owner could read stays so.
  const mode = entry.unixMode ? (entry.unixMode & 0o755) | 0o600 : 0o644
  // For the old encryption the library would take other bytes than the systems' own programs.
  const options = password ? { rawPassword: Buffer.from(password) } : {}
  const { compressionMethod, compressedSize, uncompressedSize } = entry
  if (compressionMethod === DEFLATE && Math.max(compressedSize, uncompressedSize) <= MAX_SMALL_FILE) {
    const packed = await entry.getData(new Uint8ArrayWriter(), { ...options, passThrough: 'compressed' })
    const content = inflateRawSync(packed, { maxOutputLength: Math.max(uncompressedSize, 1) })
    // The newer encryption has a check of its own, and no sum.
    const isWhole =
      entry.crc32 === undefined || (entry.encrypted && !entry.zipCrypto) || crc32(content) === entry.crc32
    if (content.length !== uncompressedSize || !isWhole) throw new Error('Damaged content')
    writeFileSync(target, content, { mode })
    onBytes(content.length)
    return
  }
  const output = createWriteStream(target, { mode })
  const counter = new Transform({
    transform(chunk: Uint8Array, _encoding, next) {
      onBytes(chunk.length)
      next(null, chunk)
    },
  })
  const written = new Promise<void>((resolve, reject) => {
    output.on('finish', resolve)
    output.on('error', reject)
  })
  counter.pipe(output)
  await Promise.all([written, entry.getData(Writable.toWeb(counter), { ...options, checkCrc32: true })])
}

async function explainFailure(password: string | undefined, task: () => Promise<void>): Promise<void> {
  try {
    await task()
  } catch (error) {
    const message = getErrorMessage(error)
    if (message.startsWith('解压失败')) throw error
    if (message === ERR_INVALID_PASSWORD) throw new Error('解压失败：密码错误')
    // A full disk is no fault of the archive.
    if (/^E[A-Z]+$/.test(String((error as NodeJS.ErrnoException).code)))
      throw new Error(`解压失败：${message}`)
    throw new Error(password ? '解压失败：密码错误或文件损坏' : '解压失败：文件可能已损坏')
  }
}
