import { createReadStream, createWriteStream, openSync, readFileSync } from 'node:fs'
import { Readable, Writable } from 'node:stream'
import { crc32, deflateRawSync } from 'node:zlib'
import { configure, Uint8ArrayReader, ZipWriter, type ZipWriterAddDataOptions } from '@zip.js/zip.js'
import type { PackageFile } from './package-files.ts'

/** Compressed in one go, in a third of the time that a stream takes. */
const MAX_SMALL_FILE = 1024 * 1024
const DEFLATE = 8

// This is a thread of its own already.
configure({ useWebWorkers: false })

/** Protected archives use the old encryption, since the systems' own programs open no other. */
export async function writeArchive(
  target: string,
  files: PackageFile[],
  password: string | undefined,
  onBytes: (count: number) => void,
): Promise<void> {
  const output = Writable.toWeb(createWriteStream(target, { mode: 0o600, flush: true }))
  // By itself, the library would turn the password into other bytes than those programs.
  const protection = password ? { rawPassword: Buffer.from(password), zipCrypto: true } : {}
  const zip = new ZipWriter(output, protection)
  for (const file of files) {
    try {
      await addFile(zip, file, onBytes)
    } catch (error) {
      // It has gone since the files were listed, as files of a running program do.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    }
  }
  await zip.close()
}

async function addFile(
  zip: ZipWriter<unknown>,
  { name, source, size, mode, modifiedAt, isFolder }: PackageFile,
  onBytes: (count: number) => void,
): Promise<void> {
  const options: ZipWriterAddDataOptions = { unixMode: mode, lastModDate: modifiedAt }
  if (isFolder) {
    await zip.add(`${name}/`, undefined, { ...options, directory: true })
  } else if (size > MAX_SMALL_FILE) {
    // Opened before the entry begins: one that is missing must leave no trace in the archive.
    const content = createReadStream(source, { fd: openSync(source, 'r'), highWaterMark: MAX_SMALL_FILE })
    content.on('data', ({ length }) => onBytes(length))
    await zip.add(name, Readable.toWeb(content) as ReadableStream, options)
  } else {
    const content = readFileSync(source)
    onBytes(content.length)
    await zip.add(name, new Uint8ArrayReader(content.length > 0 ? deflateRawSync(content) : content), {
      ...options,
      ...(content.length > 0 && {
        passThrough: 'compressed',
        compressionMethod: DEFLATE,
        uncompressedSize: content.length,
        crc32: crc32(content),
      }),
    })
  }
}
