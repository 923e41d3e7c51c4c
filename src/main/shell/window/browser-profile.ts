import { chmodSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { hostname } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

/** How long a browser that outlived its host may take to end before it is killed. */
const FORMER_BROWSER_TIMEOUT = 5000

/** What would make the window look like a browser. */
const PREFERENCES = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { enable_spellchecking: false },
  translate: { enabled: false },
}

/** Where the window's long messages lie for a moment. */
export function messageFolderOf(profileFolder: string): string {
  return path.join(profileFolder, 'messages')
}

/** Makes the profile folder ready for a browser's start. Answers whether it knows the window's size and place. */
export async function prepareProfile(folder: string): Promise<{ knowsWindowPlace: boolean }> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  chmodSync(folder, 0o700)
  await releaseLock(folder)
  // A host that crashed may have left some.
  rmSync(messageFolderOf(folder), { recursive: true, force: true })
  mkdirSync(messageFolderOf(folder))

  const preferencesFile = path.join(folder, 'Default', 'Preferences')
  try {
    const { browser } = JSON.parse(readFileSync(preferencesFile, 'utf8'))
    return { knowsWindowPlace: browser?.app_window_placement !== undefined }
  } catch {
    mkdirSync(path.dirname(preferencesFile), { recursive: true })
    writeFileSync(preferencesFile, JSON.stringify(PREFERENCES))
    return { knowsWindowPlace: false }
  }
}

/**
 * The profile belongs to the one host that runs, so a lock is left from a crash, or its browser is just ending. The
 * browser itself would refuse the profile when the computer's name has changed since.
 */
async function releaseLock(folder: string): Promise<void> {
  const deadline = Date.now() + FORMER_BROWSER_TIMEOUT
  while (await isListening(path.join(folder, 'SingletonSocket')).catch(() => false)) {
    if (Date.now() > deadline) return killOwner(path.join(folder, 'SingletonLock'))
    await delay(25)
  }
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
    rmSync(path.join(folder, name), { force: true })
  }
}

/** The name in the profile is a link to the socket of the browser that uses it. */
function isListening(link: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(readlinkSync(link))
    // A browser that hangs takes no more connections after some.
    socket.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code === 'EAGAIN'))
    socket.once('connect', () => {
      socket.destroy()
      resolve(true)
    })
  })
}

/** The lock is a link to the name of the computer and the id of the process, with a hyphen between. */
function killOwner(lock: string): void {
  try {
    const owner = readlinkSync(lock)
    const id = Number(owner.slice(owner.lastIndexOf('-') + 1))
    if (owner === `${hostname()}-${id}`) process.kill(id, 'SIGKILL')
  } catch {
    // It has just ended by itself.
  }
}
