// What agents write for a file: an absolute path, one relative to the home folder, or a `file://` address.

const MAX_PATH_LENGTH = 1024
const DRIVE_PATH = /^[a-z]:[\\/]/i
const SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i

export function isLocalFilePath(text: string): boolean {
  if (text.length > MAX_PATH_LENGTH || /[\r\n\t]/.test(text)) return false
  const path = text.trim()
  if (SCHEME.test(path)) return false
  // `//` begins a comment or a network address, `/*` a comment.
  if (path.startsWith('/')) return !/^\/[/*?]/.test(path)
  return path === '~' || /^(?:~|\.{1,2})\//.test(path) || DRIVE_PATH.test(path)
}

export function isLocalFileLink(address: string): boolean {
  return address.startsWith('file://') || isLocalFilePath(decodeAddress(address))
}

/** Without its line number; relative paths start in the home folder. */
export function normalizeAgentFilePath(address: string): string {
  const path = decodeAddress(address.replace(/^file:\/\/+/, '/'))
    .trim()
    .replace(/:\d+(?::\d+)?$/, '')
    // On Windows two of them name another computer, which would be sent the user's log-in.
    .replace(/^\/[\\/]+/, '/')
  return /^[/~]/.test(path) || DRIVE_PATH.test(path) ? path : `~/${path}`
}

/** The whole path when it ends with a separator. */
export function getFileName(path: string): string {
  return path.split(/[\\/]/).at(-1) || path
}

export function isVideoSource(address: string): boolean {
  return /\.(?:mp4|mov|webm|avi|mkv)$/i.test(address.split('?', 1)[0]!)
}

function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}
