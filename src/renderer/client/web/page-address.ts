/** The folder that the page was served from: the web service's routes lie beneath it. */
export function getPageBaseUrl(): URL {
  const { pathname, origin } = window.location
  const lastSlash = pathname.lastIndexOf('/') + 1
  const isFile = pathname.slice(lastSlash).includes('.')
  const folder = isFile ? pathname.slice(0, lastSlash) : `${pathname.replace(/\/$/, '')}/`
  return new URL(folder, origin)
}

/** The whole address of a path like `/api/tabs`. */
export function resolveApiUrl(path: string): string {
  return new URL(path.replace(/^\/+/, ''), getPageBaseUrl()).href
}

export function resolveWebSocketUrl(path: string): string {
  // `https` becomes `wss`.
  return resolveApiUrl(path).replace(/^http/, 'ws')
}
