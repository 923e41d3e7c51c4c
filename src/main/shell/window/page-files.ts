/*
 * Turns an address into a file's bytes and content type. The address path is decoded, joined to
 * the folder and resolved on disk, and the file is read only if it still lies inside that folder.
 * A path the caller already knows can go straight to the reading step, which makes no such check.
 */
import { readFile, realpath } from 'node:fs/promises'
import path from 'node:path'

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
}

export interface PageFile {
  content: Buffer
  contentType: string
}

/** Reads what an address of the built page names. Undefined when there is no such file inside the folder. */
export async function readPageFile(folder: string, address: string): Promise<PageFile | undefined> {
  try {
    const name = decodeURIComponent(new URL(address).pathname)
    const root = await realpath(folder)
    const file = await realpath(path.join(root, name === '/' ? 'index.html' : name))
    // Both paths have their links resolved, so a link leading out of the folder fails here. The
    // separator keeps `/app-old` from passing for `/app`. Without `await`, a failed read would
    // escape the `catch`.
    return file.startsWith(root + path.sep) ? await readFileAsPage(file) : undefined
  } catch {
    return undefined
  }
}

export async function readFileAsPage(file: string): Promise<PageFile> {
  const contentType = CONTENT_TYPES[path.extname(file).toLowerCase()] ?? 'application/octet-stream'
  return { content: await readFile(file), contentType }
}
