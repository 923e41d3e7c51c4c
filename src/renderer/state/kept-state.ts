import { getHostChannels, isDesktopMode } from '#renderer/client/host.ts'
import { Listeners } from '#shared/utils/listeners.ts'

/** How long a change may wait for others. A killed page loses no more than that. */
const SAVE_DELAY = 500
const WEB_PREFIX = 'page-state:'

const state = new Map<string, unknown>()
const unsaved = new Set<string>()
const listeners = new Listeners()
const pageEnds = new Listeners()
let timer: ReturnType<typeof setTimeout> | undefined

/** Call it once, before anything is drawn. */
export async function loadKeptState(): Promise<void> {
  const entries = isDesktopMode()
    ? ((await getHostChannels().invoke('page-state:load')) as Record<string, string>)
    : readWebStorage()
  for (const [name, text] of Object.entries(entries)) state.set(name, JSON.parse(text))
  // The host no longer hears what a page says once another one takes its place.
  addEventListener('beforeunload', saveAtEnd)
  addEventListener('pagehide', saveAtEnd)
}

function saveAtEnd(): void {
  pageEnds.call()
  save()
}

/** Called before the last saving, for what changes too often to be kept all the time. */
export function onPageEnd(listener: () => void): () => void {
  return pageEnds.add(listener)
}

/** Undefined when nothing is kept under the name. */
export function getKeptState(name: string): unknown {
  return state.get(name)
}

/** Keeps plain data; undefined forgets what was kept. */
export function setKeptState(name: string, value: unknown): void {
  if (value === undefined) state.delete(name)
  else state.set(name, value)
  unsaved.add(name)
  timer ??= setTimeout(save, SAVE_DELAY)
  listeners.call()
}

/** For a thing that is gone: every name that ends with its id. */
export function forgetKeptState(id: string): void {
  for (const name of [...state.keys()]) if (name.endsWith(`:${id}`)) setKeptState(name, undefined)
}

export function subscribeToKeptState(listener: () => void): () => void {
  return listeners.add(listener)
}

function save(): void {
  clearTimeout(timer)
  timer = undefined
  if (unsaved.size === 0) return
  const names = [...unsaved]
  unsaved.clear()
  const entries = names.map((name): [string, string | null] => [
    name,
    state.has(name) ? JSON.stringify(state.get(name)) : null,
  ])
  write(Object.fromEntries(entries)).catch((error) => {
    console.error('Page state was not saved:', error)
    // The next change tries again.
    for (const name of names) unsaved.add(name)
  })
}

async function write(entries: Record<string, string | null>): Promise<void> {
  if (isDesktopMode()) {
    await getHostChannels().invoke('page-state:save', entries)
    return
  }
  for (const [name, text] of Object.entries(entries)) {
    if (text === null) localStorage.removeItem(WEB_PREFIX + name)
    else localStorage.setItem(WEB_PREFIX + name, text)
  }
}

function readWebStorage(): Record<string, string> {
  const stored = Object.entries({ ...localStorage }).filter(([key]) => key.startsWith(WEB_PREFIX))
  return Object.fromEntries(stored.map(([key, text]) => [key.slice(WEB_PREFIX.length), text]))
}
