/*
 * Checks the choice of a browser, the advice when there is none, and the version limit, without a
 * real browser or disk. Each search gets its platform, environment and existing files from the
 * test, and the version check gets a `send` that answers with a fixed product.
 */
import { expect, test } from 'vitest'
import { BrowserMissingError, type BrowserSearch, findBrowser, requireRecentBrowser } from './find-browser.ts'

/**
 * `files` is the whole disk as the search sees it; a path that isn't listed doesn't exist.
 */
function find(platform: NodeJS.Platform, environment: NodeJS.ProcessEnv, ...files: string[]) {
  const search: BrowserSearch = { platform, environment, exists: (file) => files.includes(file) }
  return findBrowser(search)
}

test('finds an installed browser on each system; a setting wins', () => {
  const linux = { PATH: '/usr/local/bin:/usr/bin' }
  // Edge is named first, which shows that the order of preference decides, not that of the files.
  expect(find('linux', linux, '/usr/bin/microsoft-edge', '/usr/bin/chromium')).toBe('/usr/bin/chromium')
  const chrome = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'
  expect(find('darwin', { HOME: '/Users/ada' }, chrome)).toBe(chrome)
  const edge = 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe'
  expect(find('win32', { 'PROGRAMFILES(X86)': 'C:\\Program Files (x86)' }, edge)).toBe(edge)

  const configured = { ...linux, KORVANE_BROWSER_PATH: '/opt/browser' }
  expect(find('linux', configured, '/usr/bin/chromium', '/opt/browser')).toBe('/opt/browser')
  // A wrong setting fails even though Chromium is installed.
  expect(() => find('linux', configured, '/usr/bin/chromium')).toThrow('/opt/browser')
})

test('without a browser the error names the command that installs one', () => {
  const fedora = () => find('linux', { PATH: '/usr/bin' }, '/usr/bin/dnf')
  expect(fedora).toThrow(BrowserMissingError)
  expect(fedora).toThrow('sudo dnf install chromium')
  expect(() => find('win32', {})).toThrow('winget install Google.Chrome')
})

test('a browser that is too old is named', async () => {
  const check = (product: string) =>
    requireRecentBrowser({ send: async <Result>() => ({ product }) as Result })
  // Exactly the oldest version that passes.
  await check('Chrome/140.0.7339.80')
  await check('HeadlessChrome/156.0.1')
  await expect(check('Edg/99.0.1150.30')).rejects.toThrow('Edg/99.0.1150.30')
})
