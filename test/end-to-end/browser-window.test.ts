/*
 * Runs `BrowserWindow` with a real browser, a small page, mocked `invoke` and `openExternal`, and
 * two local image servers. `beforeAll` writes the page and shows the window; `showWindow` then
 * connects Playwright through the debugging port and sets the shared `page`. The tests use that
 * one window in turn, so their order matters: after the browser has been closed or killed,
 * `showWindow` must run again before `page` is used, and the tests that leave no usable `page`
 * stand last.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { LocalFile } from '#main/base/local-file.ts'
import { BrowserWindow } from '#main/shell/window/browser-window.ts'
import { findBrowser } from '#main/shell/window/find-browser.ts'

/**
 * The title differs from the window's, which has to win. The ids `picker` and `frame` are used as
 * global names in the scripts below.
 */
const PAGE = `<!doctype html><title>Another title</title>
<script src="page.js"></script>
<input id="picker" type="file" multiple>
<iframe id="frame" srcdoc="A frame"></iframe>`
/**
 * The names of the globals are listed first, before the script adds its own. `see` notes an
 * event's type followed by the paths of its files. Without the cancelled 'dragover' the browser
 * would fire no 'drop'.
 */
const PAGE_SCRIPT = `
  globalThis.namesAtStart = Object.getOwnPropertyNames(globalThis)
  globalThis.seen = []
  const see = (event, files) => seen.push([event.type, ...[...files].map((file) => host.getPathForFile(file))])
  addEventListener('change', (event) => see(event, event.target.files))
  addEventListener('dragover', (event) => event.preventDefault())
  addEventListener('drop', (event) => see(event, event.dataTransfer.files))
  addEventListener('paste', (event) => see(event, event.clipboardData.files))`

const folder = mkdtempSync(path.join(tmpdir(), 'korvane-window-'))
const profileFolder = path.join(folder, 'window')
const lockFile = path.join(profileFolder, 'SingletonLock')
const pageFolder = path.join(folder, 'dist')
const invoke = vi.fn()
const openExternal = vi.fn()
const loaded = vi.fn()
const requests: string[] = []
const answerImage = (request: IncomingMessage, response: ServerResponse) => {
  requests.push(`${request.headers.host} ${request.url}`)
  // The servers allow any origin, so a refused fetch is due to the window's rules and not to a
  // missing header.
  response.setHeader('Access-Control-Allow-Origin', '*').setHeader('Content-Type', 'image/svg+xml')
  response.end('<svg xmlns="http://www.w3.org/2000/svg"/>')
}
/** The browser takes the first for a server on the internet. */
const [webServer, localServer] = [createServer(answerImage), createServer(answerImage)]
let window: BrowserWindow
let page: Page

beforeAll(async () => {
  // Port 0 lets the system choose; `hostOf` can read the port only once the server listens.
  for (const server of [webServer, localServer]) await once(server.listen(0, '127.0.0.1'), 'listening')
  const browser = path.join(folder, 'browser')
  const override = `--ip-address-space-overrides=${hostOf(webServer)}=public`
  // A wrapper that adds one switch to the real browser. `exec` keeps the process id, so signals
  // meant for the browser don't end at a shell.
  writeFileSync(browser, `#!/bin/sh\nexec '${findBrowser()}' ${override} "$@"`, { mode: 0o755 })
  vi.stubEnv('DISPLAY', undefined)
  vi.stubEnv('WAYLAND_DISPLAY', undefined)
  // With port 0 the browser picks a free one and writes it into its profile folder, where
  // `showWindow` reads it.
  vi.stubEnv('KORVANE_WINDOW_DEBUGGING_PORT', '0')
  mkdirSync(pageFolder)
  writeFileSync(path.join(pageFolder, 'index.html'), PAGE)
  writeFileSync(path.join(pageFolder, 'page.js'), PAGE_SCRIPT)
  writeFileSync(path.join(pageFolder, 'asset.txt'), 'asset')
  writeFileSync(path.join(folder, 'secret.txt'), 'secret')
  // A link inside the page's folder to a file outside of it, which must not be served.
  symlinkSync(path.join(folder, 'secret.txt'), path.join(pageFolder, 'link.txt'))
  window = new BrowserWindow(
    {
      title: 'Korvane',
      width: 900,
      height: 700,
      backgroundColor: '#000000',
      page: { folder: pageFolder },
      bridgeScript: 'globalThis.host = __korvaneHost; delete globalThis.__korvaneHost',
      // Gives a subject only to events whose first value is 'all there is'. Of several such events
      // that wait, the last one replaces the others.
      findSubject: (_event, [first]) => (first === 'all there is' ? first : undefined),
    },
    { browser, profileFolder, invoke, openExternal },
  )
  window.onPageLoaded(loaded)
  await showWindow()
})

beforeEach(() => {
  // Clears calls and behaviour alike: counts of `loaded` start at 0 in each test, and `invoke`
  // answers undefined until told otherwise.
  vi.resetAllMocks()
})

afterAll(async () => {
  await window.destroy()
  for (const server of [webServer, localServer]) server.close()
  // A browser that is just ending may still write into its profile, which makes the removal fail;
  // hence the retries.
  rmSync(folder, { recursive: true, maxRetries: 10 })
})

const hostOf = (server: Server) => `127.0.0.1:${(server.address() as AddressInfo).port}`

async function showWindow() {
  await window.show()
  // The first line of this file is the port.
  const [port] = readFileSync(path.join(profileFolder, 'DevToolsActivePort'), 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  // Takes the page that the window has opened itself; a new one would lack the bridge.
  page = browser.contexts()[0]!.pages()[0]!
  await page.waitForLoadState()
}

test('plain data crosses as copies, byte buffers included', async () => {
  invoke.mockImplementation((_channel, values) => values)
  // `subarray(1)` views the last two of three numbers in a shared buffer, so the view must cross
  // without the first number, while the buffer itself crosses whole.
  const answers = await page.evaluate(`
    const record = { text: '"\\u0000中', absent: undefined, list: [undefined, null, { count: 1 }] }
    const samples = new Float32Array([1, 2, 3])
    host.invoke('echo', record, samples.subarray(1), samples.buffer, undefined)
      .then((values) => values.map((value) => Object.prototype.toString.call(value) + JSON.stringify(value)))`)
  // The strict comparison tells a missing key from one that is undefined: `absent` is dropped, but
  // the undefined entry of the list keeps its place.
  expect(invoke.mock.lastCall).toStrictEqual([
    'echo',
    [
      { text: '"\u0000中', list: [undefined, null, { count: 1 }] },
      new Float32Array([2, 3]),
      new Float32Array([1, 2, 3]).buffer,
      undefined,
    ],
  ])
  // JSON writes an undefined entry as null and an `ArrayBuffer` as {}, so the type's name is put
  // in front of each value.
  expect(answers).toEqual([
    '[object Object]{"text":"\\"\\u0000中","list":[null,null,{"count":1}]}',
    '[object Float32Array]{"0":2,"1":3}',
    '[object ArrayBuffer]{}',
    '[object Undefined]undefined',
  ])

  // Its records travel one by one.
  const list = Array.from({ length: 200 }, (_, place) => ({
    place,
    text: '一\n'.repeat(200),
    bytes: [undefined],
  }))
  // Compared inside the page. The echo returns the list of arguments, hence `answer[0]`.
  const isSame = 'JSON.stringify(list) === JSON.stringify(answer[0].list)'
  const echo = `const list = ${JSON.stringify(list)}; host.invoke("echo", { list }).then((answer) => ${isSame})`
  expect(await page.evaluate(`{ ${echo} }`)).toBe(true)

  // A Node `Buffer` must arrive as bytes, which `String` joins with commas.
  invoke.mockReturnValue(Buffer.from([1, 255]))
  expect(await page.evaluate('host.invoke("bytes").then(String)')).toBe('1,255')
  invoke.mockReturnValue(undefined)
  expect(await page.evaluate('host.invoke("nothing").then((answer) => answer === undefined)')).toBe(true)
})

test('an answer may be very long, and hand over a file of any size', async () => {
  // 25,000,000 pairs and 'end' make 50,000,003 characters, so the expected summary is
  // '50000003xend'.
  const long = `${'中x'.repeat(25_000_000)}end`
  invoke.mockReturnValue(long)
  const summary = 'host.invoke("long").then((text) => text.length + text.slice(-4))'
  expect(await page.evaluate(summary)).toBe(`${long.length}${long.slice(-4)}`)

  const file = path.join(folder, 'video.mp4')
  writeFileSync(file, 'start')
  // Extends the file to 3 GiB, 3,221,225,472 bytes, without writing them; its first five bytes
  // remain 'start'. The page reads just those five, so the file needn't be loaded whole.
  truncateSync(file, 3 * 2 ** 30)
  invoke.mockReturnValue({ success: true, data: new LocalFile(file) })
  const reading = `host.invoke("video").then(async ({ data }) =>
    [data.name, data.type, data.size, await data.slice(0, 5).text()].join())`
  expect(await page.evaluate(reading)).toBe(`video.mp4,video/mp4,${3 * 2 ** 30},start`)
})

test('a request that fails in the host fails in the page with the same message', async () => {
  invoke.mockRejectedValue(new Error('Gateway 未初始化'))
  const message = page.evaluate('host.invoke("tab:get-all").catch((error) => error.message)')
  expect(await message).toBe('Gateway 未初始化')
})

test('events reach every subscription until its own end', async () => {
  // The same function subscribes twice and must be called twice. The listener between them throws,
  // which must not keep the event from the last one.
  await page.evaluate(`
    globalThis.heard = []
    const listener = (...payload) => heard.push(payload)
    globalThis.endFirst = host.on('tab:updated', listener)
    host.on('tab:updated', () => { throw new Error('A broken listener') })
    host.on('tab:updated', listener)`)
  window.send('tab:updated', { id: 1 }, 'more')
  // Nobody listens to this event, so `heard` must not grow.
  window.send('another')
  await expect
    .poll(() => page.evaluate('heard.splice(0)'))
    .toEqual([
      [{ id: 1 }, 'more'],
      [{ id: 1 }, 'more'],
    ])
  // Ends only the first of the two equal subscriptions; from now on each event is heard once.
  await page.evaluate('endFirst()')
  // Long ones travel another way, and stay in order all the same.
  const long = 'long'.repeat(50_000)
  window.send('tab:updated', long)
  // These share a subject and wait behind the long event, so only the one with count 3 arrives.
  for (let count = 1; count <= 3; count++) window.send('tab:updated', 'all there is', count)
  window.send('tab:updated')
  await expect.poll(() => page.evaluate('heard')).toEqual([[long], ['all there is', 3], []])
})

test('a page that has missed events is loaded anew', async () => {
  const isLoaded = page.waitForEvent('load')
  // The loop never yields, so the events pile up faster than the page can take them.
  for (let count = 0; count < 20_000; count++) window.send('tab:updated', count)
  await isLoaded
})

test('page and frames find no way to the host but what the bridge script publishes', async () => {
  // Covers the bridge's published name as well as anything that would give away the app or a
  // debugging hook. Of these the page may see `host`, a frame none.
  const ours = /korvane|^host$|^inspect$/i
  const names = await page.evaluate<string[]>('namesAtStart')
  expect(names.filter((name) => ours.test(name))).toEqual(['host'])
  const frameNames = await page.evaluate<string[]>('Object.getOwnPropertyNames(frame.contentWindow)')
  expect(frameNames.filter((name) => ours.test(name))).toEqual([])
})

test('files that the user picks, drops or pastes have a path at once; those of the page have none', async () => {
  const files = ['asset.txt', 'index.html'].map((name) => path.join(pageFolder, name))
  const devTools = await page.context().newCDPSession(page)
  const { result: picker } = await devTools.send('Runtime.evaluate', { expression: 'picker' })
  // Sets the files through DevTools, as if the user had picked them; the object id tells which
  // input is meant.
  await devTools.send('DOM.setFileInputFiles', { files, objectId: picker.objectId! })
  // `splice(0)` reads the list and empties it, so the next check sees later events only.
  await expect.poll(() => page.evaluate('seen.splice(0)')).toEqual([['change', ...files]])

  // A folder can be dropped too and has a path like a file.
  const data = { items: [], files: [files[0]!, folder], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await devTools.send('Input.dispatchDragEvent', { type, x: 5, y: 5, data })
  }
  await expect.poll(() => page.evaluate('seen.splice(0)')).toEqual([['drop', files[0], folder]])

  await page.evaluate(`
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['text'], 'own.txt'))
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))`)
  // The pasted file was made by the page's own script, so its path is empty.
  await expect.poll(() => page.evaluate('seen.splice(0)')).toEqual([['paste', '']])
})

test('the page gets its own files and images from the web, and nothing else', async () => {
  const outside = `http://${hostOf(webServer)}`
  const fetchAll = (addresses: string[]) =>
    page.evaluate(
      `Promise.all(${JSON.stringify(addresses)}.map((address) => fetch(address).then(
        async (answer) => answer.status + ' ' + (await answer.text()), () => 'refused')))`,
    )
  // After the proper file come the link to the outside, an encoded slash and an encoded backslash
  // behind `..`, and a broken escape. The last address is another server, where the fetch itself
  // must fail.
  const addresses = [
    '/asset.txt',
    '/link.txt',
    '/..%2fsecret.txt',
    '/%2e%2e%5csecret.txt',
    '/%',
    `${outside}/data`,
  ]
  expect(await fetchAll(addresses)).toEqual(['200 asset', '404 ', '404 ', '404 ', '404 ', 'refused'])

  const image = `${outside}/image`
  // Only the first image may be fetched; the local server and `localhost` must get no request.
  // Either outcome settles the promise, and the list of requests decides.
  for (const address of [image, `http://${hostOf(localServer)}/image`, 'http://localhost/image']) {
    await page.evaluate(`new Promise((resolve) => {
      document.body.append(new Image())
      const image = document.body.lastChild
      image.onerror = image.onload = resolve
      image.src = '${address}'
    })`)
  }
  // A refused socket reports an error, which is what this waits for.
  await page.evaluate(`new Promise((resolve) => {
    new WebSocket('${outside.replace('http', 'ws')}/socket').onerror = resolve
  })`)
  expect(requests).toEqual([`${hostOf(webServer)} /image`])
  // The content is read where it is shown, without another request.
  expect(String(await window.readImage(image))).toContain('<svg')
  expect(requests).toHaveLength(1)
})

test('of the keys that the page leaves to the browser only those for editing, zoom and full screen work', async () => {
  // `dispatchEvent` returns false when a listener has prevented the event, so true means that the
  // browser may act on the key.
  const isLeft = (keys: string) => {
    // Reversed, the key comes first: 'ctrl+shift+V' gives 'V' with `shift` and `ctrl` held.
    const [key, ...modifiers] = keys.split('+').reverse()
    const held = modifiers.map((modifier) => `${modifier}Key: true`)
    const event = `new KeyboardEvent('keydown', { key: '${key}', cancelable: true, bubbles: true, ${held} })`
    return page.evaluate<boolean>(`document.body.dispatchEvent(${event})`)
  }
  const left = [
    'a',
    'Escape',
    'F11',
    'shift+F10',
    'ctrl+c',
    'ctrl+shift+V',
    'ctrl+0',
    'ctrl+Backspace',
    'alt+F4',
  ]
  const kept = ['F5', 'F12', 'ctrl+t', 'ctrl+w', 'ctrl+F5', 'ctrl+shift+Delete', 'shift+Escape', 'alt+f']
  // The keys are compared along with the result so that a failure names them.
  for (const keys of left) expect([keys, await isLeft(keys)]).toEqual([keys, true])
  for (const keys of kept) expect([keys, await isLeft(keys)]).toEqual([keys, false])
})

test('editing commands work where the page has its focus', async () => {
  await page.evaluate(`{
    document.body.insertAdjacentHTML('beforeend', '<textarea id="text">draft </textarea>')
    text.focus()
  }`)
  // Cutting takes 'draft ' out of the field, and pasting it twice gives 'draft draft '.
  for (const command of ['selectAll', 'cut', 'paste', 'paste'] as const) await window.edit(command)
  expect(await page.evaluate('text.value')).toBe('draft draft ')
})

test('an injected image runs no script, and an address that only browsers accept does no harm', async () => {
  // Waits for the image's error event, at which the inline handler would have run if the page
  // allowed it.
  await page.evaluate(`new Promise((resolve) => {
    const image = '<img src="http://a%20b/image" onerror="globalThis.isInjected = true">'
    document.body.insertAdjacentHTML('beforeend', image)
    document.body.lastChild.addEventListener('error', resolve)
  })`)
  expect(await page.evaluate('globalThis.isInjected')).toBe(undefined)
})

test('the window stays on its page and alone; other addresses leave for the system', async () => {
  // Builds a link, clicks it and removes it again, so that `link` means a single element. The
  // click must be cancelable, or the page couldn't stop the browser from following it.
  const click = (attributes: string, options = '') =>
    `document.body.insertAdjacentHTML('beforeend', '<a id="link" ${attributes}>link</a>')
    link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ${options} }))
    link.remove()`
  const attempts = [
    [click('href="https://example.com/plain"'), 'https://example.com/plain'],
    [click('href="https://example.com/new" target="_blank" rel="noopener"'), 'https://example.com/new'],
    [click('href="https://example.com/tab"', 'ctrlKey: true'), 'https://example.com/tab'],
    [click('href="mailto:ada@example.com"'), 'mailto:ada@example.com'],
    ['open("https://example.com/open")', 'https://example.com/open'],
    ['location.href = "https://example.com/script"', 'https://example.com/script'],
  ]
  const address = page.url()
  for (const [attempt, opened] of attempts) {
    // The trailing `undefined` keeps the attempt's own value, such as the result of `open`, from
    // being sent back.
    await page.evaluate(`${attempt}; undefined`)
    await expect.poll(() => openExternal.mock.lastCall).toEqual([opened])
  }
  // An address of the page itself and an empty `open` must neither lead away nor reach the system;
  // the count of calls below covers both.
  await page.evaluate('location.href = "/asset.txt"; open(); undefined')

  // A frame has no page script that would stop it.
  const other = page.context().waitForEvent('page')
  // Here a second page does appear for a moment, and the window has to close it.
  await page.evaluate('frame.contentWindow.open("https://example.com/frame"); undefined')
  await other
  await expect.poll(() => page.context().pages().length).toBe(1)
  expect(openExternal).toHaveBeenCalledTimes(attempts.length)

  // Only the user opens something, not markup by itself.
  await page.reload()
  const devTools = await page.context().newCDPSession(page)
  const refresh = '<meta http-equiv="refresh" content="0; url=https://example.com/refresh">'
  // Notes where a navigation wants to go, so the test can tell that the refresh was really tried
  // before it checks that nothing was opened.
  const expression = `navigation.onnavigate = ({ destination }) => { globalThis.left = destination.url }
    document.head.insertAdjacentHTML('beforeend', '${refresh}')`
  // Sent without the flag for a user gesture, so the browser doesn't take the script for an act of
  // the user.
  await devTools.send('Runtime.evaluate', { expression })
  const left = async () => (await devTools.send('Runtime.evaluate', { expression: 'left' })).result.value
  await expect.poll(left).toBe('https://example.com/refresh')
  expect(openExternal).toHaveBeenCalledTimes(attempts.length)
  expect(page.url()).toBe(address)
  expect(await page.title()).toBe('Korvane')
})

test('a closed window comes back with what the page stored, and may use the microphone', async () => {
  // The mask leaves the permission bits: only the owner may enter the profile.
  expect(statSync(profileFolder).mode & 0o777).toBe(0o700)
  await page.evaluate('localStorage.draft = "unsent"')
  // With the request prevented, closing hides the window instead of destroying it. The returned
  // function takes this listener away again.
  const end = window.onCloseRequested((event) => event.preventDefault())
  await page.close()
  await expect.poll(() => window.isVisible()).toBe(false)
  end()
  // An event for a closed window must do no harm.
  window.send('tab:updated')
  expect(window.isDestroyed()).toBe(false)

  await showWindow()
  await expect.poll(() => loaded.mock.calls.length).toBe(1)
  expect(await page.evaluate('localStorage.draft')).toBe('unsent')
  const permission = page.evaluate(
    'navigator.permissions.query({ name: "microphone" }).then(({ state }) => state)',
  )
  expect(await permission).toBe('granted')
})

test('a crashed page is loaded again at once, a killed browser when the window is next shown', async () => {
  const devTools = await page.context().newCDPSession(page)
  // A crashed page can't answer, so the call's failure is swallowed.
  devTools.send('Page.crash').catch(() => {})
  await expect.poll(() => loaded.mock.calls.length).toBe(1)

  process.kill(browserProcess(), 'SIGKILL')
  await expect.poll(() => window.isVisible()).toBe(false)
  window.send('tab:updated')
  // The computer's name may have changed since the crash.
  rmSync(lockFile)
  // The lock now names another computer, which would keep a browser from using the profile;
  // showing the window has to get past that.
  symlinkSync('another-computer-1', lockFile)
  await showWindow()
  invoke.mockReturnValue('answer')
  expect(await page.evaluate('host.invoke("question")')).toBe('answer')
})

test.each(['page', 'browser'])('a %s that hangs is replaced when the window is next shown', async (part) => {
  // SIGSTOP freezes the browser without ending it. For the page, the timeout lets `evaluate`
  // return before the endless loop begins.
  if (part === 'browser') process.kill(browserProcess(), 'SIGSTOP')
  else await page.evaluate('setTimeout(() => { while (true); }); undefined')
  // Faked before `show` is called, so that its time limits use the fake clock; input and output go
  // on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const shown = window.show()
  // Passes ten seconds at once, time enough for the hanging part to be given up.
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  await shown
  await expect.poll(() => loaded.mock.calls.length).toBe(1)
})

test.each(['works', 'hangs'])('a browser that %s ends with its host, however that ends', async (state) => {
  // Frees the profile for the second browser.
  await window.hide()
  // Runs in a Node process of its own, which plays the host. The browser's answer to the version
  // request shows that it is up before 'started' is printed.
  const script = `
    import { startBrowser } from '#main/shell/window/browser-process.ts'
    const browser = startBrowser(process.argv[1], process.argv.slice(2))
    await browser.devTools.send('Browser.getVersion')
    console.log('started')`
  const browserArguments = [findBrowser(), `--user-data-dir=${profileFolder}`, '--headless']
  // With `--eval` there is no script path, so `process.argv[1]` is the first value after `--`, the
  // browser.
  const other = spawn(process.execPath, ['--input-type=module', '--eval', script, '--', ...browserArguments])
  await once(other.stdout, 'data')
  // Looked up while the browser runs, as the lock may go with it.
  const browser = browserProcess()
  if (state === 'hangs') process.kill(browser, 'SIGSTOP')
  // SIGKILL leaves the host no chance to clean up, so the browser must end without its help.
  other.kill('SIGKILL')
  await expect.poll(() => isRunning(browser)).toBe(false)
})

/** The browser notes itself in its profile's lock. */
function browserProcess() {
  // The link's target is the computer's name, a dash and the process id. The pattern takes the
  // digits after the last dash, as the name may contain dashes: 'my-pc-1234' gives 1234.
  return Number(/-(\d+)$/.exec(readlinkSync(lockFile))?.[1])
}

function isRunning(id: number) {
  try {
    // Signal 0 only asks whether the process exists; `kill` throws when it doesn't.
    return process.kill(id, 0)
  } catch {
    return false
  }
}
