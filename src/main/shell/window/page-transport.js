// @ts-nocheck: this runs in the window's page, before the page's own scripts.
// The host puts in front of it: `settings`; `format`, which writes and reads plain data; `post`, which takes a text to
// the host; `inspect`, a function of the DevTools console, which lends the host the object by which it answers.

const { platform, title, address, development } = settings
const { encode, decode, createReader } = format
const requests = new Map()
const listeners = new Map()
const filePaths = new WeakMap()
let lastId = 0

function request(message, file) {
  return new Promise((resolve, reject) => {
    const id = ++lastId
    post(encode({ ...message, id }))
    requests.set(id, { resolve, reject, file })
  })
}

function take({ id, value, error, event, payload }) {
  if (event === undefined) {
    const { resolve, reject } = requests.get(id)
    requests.delete(id)
    return error === undefined ? resolve(value) : reject(new Error(error))
  }
  for (const { listener } of [...(listeners.get(event) ?? [])]) {
    try {
      listener(...payload)
    } catch (failure) {
      reportError(failure)
    }
  }
}

/** So that the page can do other things in between, and without the file's own `text()`, which holds it up for long. */
async function* readLines(file) {
  let pieces = []
  for await (const text of file.stream().pipeThrough(new TextDecoderStream())) {
    const [end, ...lines] = text.split('\n')
    pieces.push(end)
    for (const line of lines) {
      yield pieces.join('')
      pieces = [line]
    }
    await scheduler.yield()
  }
  yield pieces.join('')
}

inspect({
  receive: (message) => take(decode(message)),
  createFileInput: () => Object.assign(document.createElement('input'), { type: 'file', multiple: true }),
  async receiveFiles(input) {
    const [message, ...files] = input.files
    const read = createReader((name) => files[name])
    let value
    for await (const line of readLines(message)) value = read(line)
    take(value)
  },
  fileOf: (id) => requests.get(id).file,
})

globalThis.__korvaneHost = {
  platform,
  invoke: (channel, ...values) => request({ kind: 'invoke', channel, values }),
  on(event, listener) {
    const entry = { listener }
    if (!listeners.has(event)) listeners.set(event, new Set())
    listeners.get(event).add(entry)
    return () => {
      listeners.get(event).delete(entry)
    }
  },
  getPathForFile: (file) => filePaths.get(file) ?? '',
}

/** Listens behind the page's own listeners, to take care of what the page leaves to the browser. */
function listenLast(type, listener) {
  const moveToEnd = () => {
    removeEventListener(type, listener)
    addEventListener(type, listener)
  }
  addEventListener(type, moveToEnd, true)
}

// Files: an event that brings some waits until their paths are known, so that the page can ask for them at once.

function holdFiles(type, filesOf, repeat) {
  const hold = async (event) => {
    const files = [...(filesOf(event) ?? [])]
    if (files.every((file) => filePaths.has(file))) return
    event.stopImmediatePropagation()
    event.preventDefault()
    const { target } = event
    const finish = repeat(event, files)
    const findPath = async (file) => {
      filePaths.set(file, await request({ kind: 'locate' }, file).catch(() => ''))
    }
    await Promise.all(files.map(findPath))
    finish(target)
  }
  addEventListener(type, hold, true)
}

for (const type of ['input', 'change']) {
  holdFiles(
    type,
    (event) => event.target.files,
    ({ bubbles, composed }) =>
      (target) =>
        target.dispatchEvent(new Event(type, { bubbles, composed })),
  )
}

/** The event's own transfer is empty once the event is over. */
function copyTransfer(transfer, files) {
  const copy = new DataTransfer()
  for (const type of transfer.types) if (type !== 'Files') copy.setData(type, transfer.getData(type))
  for (const file of files) copy.items.add(file)
  return copy
}

holdFiles(
  'drop',
  (event) => event.dataTransfer?.files,
  (event, files) => {
    const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event
    const position = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey }
    const dataTransfer = copyTransfer(event.dataTransfer, files)
    const reach = { bubbles: true, cancelable: true, composed: true }
    return (target) => target.dispatchEvent(new DragEvent('drop', { ...reach, ...position, dataTransfer }))
  },
)

holdFiles(
  'paste',
  (event) => event.clipboardData?.files,
  (event, files) => {
    const clipboardData = copyTransfer(event.clipboardData, files)
    const text = clipboardData.getData('text/plain')
    const reach = { bubbles: true, cancelable: true, composed: true }
    return (target) => {
      const isLeft = target.dispatchEvent(new ClipboardEvent('paste', { ...reach, clipboardData }))
      if (isLeft && text) document.execCommand('insertText', false, text)
    }
  },
)

listenLast('dragover', (event) => {
  if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'none'
})

// Addresses: the window stays on its page; others are for the system's browser.

/** Only for the user: markup can begin a navigation by itself, and its address could carry a conversation away. */
function openOutside(outside) {
  if (navigator.userActivation.isActive) post(encode({ kind: 'open', address: outside }))
}

window.open = (outside = '') => {
  openOutside(new URL(outside, location.href).href)
  return null
}

navigation.addEventListener('navigate', (event) => {
  const { url, sameDocument } = event.destination
  if (sameDocument || event.downloadRequest !== null || url.split(/[?#]/)[0] === address) return
  event.preventDefault()
  openOutside(url)
})

for (const type of ['click', 'auxclick']) {
  listenLast(type, (event) => {
    const link = event.target.closest?.('a[href]')
    if (!link || event.defaultPrevented || event.button === 2) return
    const isForWindow = !['', '_self'].includes(link.target)
    if (!isForWindow && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return
    event.preventDefault()
    openOutside(link.href)
  })
}

// A program's window: its own title, and none of the browser's shortcuts and menus but those for editing and zoom.

addEventListener('DOMContentLoaded', () => {
  const keepTitle = () => {
    if (document.title !== title) document.title = title
  }
  keepTitle()
  const changes = { childList: true, characterData: true, subtree: true }
  new MutationObserver(keepTitle).observe(document.head, changes)
})

/** What the browser may do with a key that the page leaves to it. Any other would open something of its own. */
function isForBrowser({ key, code, ctrlKey, altKey, shiftKey, metaKey }) {
  const isMac = platform === 'darwin'
  if (isMac ? metaKey : ctrlKey && !altKey) {
    if (key.length === 1) {
      const letters = shiftKey ? 'vz' : `acvxyz${isMac ? 'hmqw' : ''}`
      return `${letters}0-=+_`.includes(key.toLowerCase())
    }
    return !/^F\d/.test(key) && !(shiftKey && key === 'Delete')
  }
  // On macOS it types characters, elsewhere it opens menus; but Windows types characters by their numbers.
  if (altKey && !ctrlKey && !isMac) return /^(F4| |Alt|Backspace)$/.test(key) || code.startsWith('Numpad')
  if (key === 'Escape') return !shiftKey
  return key === 'F11' || (key === 'F10' && shiftKey) || !/^F\d/.test(key)
}

if (!development) {
  listenLast('keydown', (event) => {
    if (!isForBrowser(event)) event.preventDefault()
  })
  // The page draws the menu.
  listenLast('contextmenu', (event) => event.preventDefault())
}

const reportState = () =>
  post(encode({ kind: 'state', isVisible: !document.hidden, isFocused: document.hasFocus() }))
for (const type of ['focus', 'blur', 'load']) addEventListener(type, reportState)
document.addEventListener('visibilitychange', reportState)
