import type { DevTools, PausedRequest } from './devtools.ts'
import { type PageFile, readFileAsPage, readPageFile } from './page-files.ts'

/** Where the page comes from. Without a folder a development server answers at its address. */
export interface PageSource {
  address: string
  folder?: string
  icon?: string
}

/** Text that got into the page as markup can't run as a script, nor open connections that make no request. */
export const CONTENT_SECURITY_POLICY = [
  "default-src 'self' data: blob:",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  'img-src * data: blob:',
  'media-src * data: blob:',
  "object-src 'none'",
  "base-uri 'none'",
].join('; ')

/** Decides on a request of the browser: the page gets its own files and images from the web, and nothing else. */
export async function answerRequest(
  devTools: DevTools,
  { requestId, resourceType, frameId, request }: PausedRequest,
  { address, folder, icon }: PageSource,
  pageFrameId: string | undefined,
): Promise<void> {
  const isPageItself = resourceType === 'Document' && frameId === pageFrameId

  const answer = async (method: string, details: object = {}) => {
    // A request may be given up at any time.
    await devTools.send(`Fetch.${method}`, { requestId, ...details }).catch(() => {})
  }
  const pass = () => answer('continueRequest')
  const refuse = (errorReason: string) => answer('failRequest', { errorReason })
  const fulfill = (file: PageFile | undefined) =>
    answer('fulfillRequest', {
      responseCode: file ? 200 : 404,
      responseHeaders: [
        { name: 'Content-Type', value: file?.contentType ?? 'text/plain' },
        { name: 'Cache-Control', value: 'no-store' },
        { name: 'Content-Security-Policy', value: CONTENT_SECURITY_POLICY },
      ],
      body: file?.content.toString('base64'),
    })

  const url = URL.parse(request.url)
  // Browsers accept some addresses that Node does not.
  if (!url) return refuse(isPageItself ? 'Aborted' : 'BlockedByClient')
  const { protocol, origin, pathname, href } = url
  // The page's own data and blobs, and the browser's developer tools.
  if (!['http:', 'https:', 'file:'].includes(protocol)) return pass()
  // Once its page is aborted, the window stays on the one it has.
  if (isPageItself && !isSamePage(href, address)) return refuse('Aborted')

  if (origin === new URL(address).origin) {
    if (icon && pathname === '/favicon.ico') return fulfill(await readFileAsPage(icon).catch(() => undefined))
    if (!folder) return pass()
    const file = await readPageFile(folder, href)
    return isPageItself && !file ? refuse('Failed') : fulfill(file)
  }
  // Messages show images and videos from the web.
  if (protocol !== 'file:' && ['Image', 'Media'].includes(resourceType)) return pass()
  return refuse('BlockedByClient')
}

function isSamePage(href: string, address: string) {
  return href.split(/[?#]/)[0] === address
}
