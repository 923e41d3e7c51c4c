import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { openSessionBus } from './session-bus.ts'
import { runSystemProgram } from './system-program.ts'

const EXTERNAL_PROTOCOLS = new Set(['http:', 'https:', 'mailto:'])
/** How long a failure to open something is waited for. */
const FAILURE_TIMEOUT = 3000

export async function openPath(target: string): Promise<void> {
  if (!existsSync(target)) throw new Error(`文件不存在: ${target}`)
  await openWithSystem(path.resolve(target))
}

export async function openExternal(address: string): Promise<void> {
  const { protocol, href } = new URL(address)
  if (!EXTERNAL_PROTOCOLS.has(protocol)) throw new Error(`不能在系统浏览器中打开此类地址: ${protocol}`)
  await openWithSystem(href)
}

async function openWithSystem(target: string): Promise<void> {
  const { default: open } = await import('open')
  const launcher = await open(target)
  // It ends at once, with a failure when no program is there for the target; or it is itself the program opened.
  launcher.ref()
  const signal = AbortSignal.timeout(FAILURE_TIMEOUT)
  const exitCode = launcher.exitCode ?? (await once(launcher, 'exit', { signal }).catch(() => [0]))[0]
  launcher.unref()
  if (exitCode) throw new Error(`系统无法打开: ${target}`)
}

export async function revealInFileManager(target: string): Promise<void> {
  const item = path.resolve(target)
  if (process.platform === 'darwin') {
    await runSystemProgram('open', ['-R', item])
  } else if (process.platform === 'win32') {
    // Explorer wants quotation marks around the path alone; no path can hold one.
    spawn('explorer.exe', [`/select,"${item}"`], { windowsVerbatimArguments: true })
  } else {
    await revealOnLinux(item).catch(() => openPath(path.dirname(item)))
  }
}

async function revealOnLinux(item: string): Promise<void> {
  const bus = await openSessionBus()
  try {
    await bus.invoke({
      destination: 'org.freedesktop.FileManager1',
      path: '/org/freedesktop/FileManager1',
      interface: 'org.freedesktop.FileManager1',
      member: 'ShowItems',
      signature: 'ass',
      body: [[pathToFileURL(item).href], ''],
    })
  } finally {
    await bus.close()
  }
}
