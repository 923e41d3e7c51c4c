import { spawn } from 'node:child_process'
import { accessSync, chmodSync, constants, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import { createInterface } from 'node:readline'
import type { ShellTray, TrayMenuItem, TrayOptions } from '#main/shell/desktop-shell.ts'
import { safeJsonParse } from '#shared/utils/json.ts'

const START_TIMEOUT = 10_000
const END_TIMEOUT = 1000

/**
 * A tray icon on macOS and Windows, held by a small program that is told the menu and reports the chosen items, one
 * JSON line each. It ends with its input, so it can't outlive the host. A click on the icon opens the menu there.
 */
export async function createProgramTray(
  { icon, tooltip, menu }: TrayOptions,
  program = trayProgram(),
): Promise<ShellTray> {
  const image = readFileSync(icon)
  const child = spawn(program, { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true })
  const ready = Promise.withResolvers<void>()
  const ended = Promise.withResolvers<void>()
  child.on('error', ready.reject)
  child.on('exit', (code, signal) => {
    ready.reject(new Error(`托盘程序已退出（${signal ?? code}）`))
    ended.resolve()
  })
  child.stdin.on('error', () => {})
  createInterface(child.stdout).on('line', (line) => {
    const { type, __id: id = -1 } = safeJsonParse<{ type?: string; __id?: number }>(line, {})
    if (type === 'ready') ready.resolve()
    const item = menu[id]
    if (type === 'clicked' && item && item !== 'separator') item.onClick()
  })

  const startTimer = setTimeout(() => child.kill(), START_TIMEOUT)
  await ready.promise.finally(() => clearTimeout(startTimer))
  const description = {
    icon: (process.platform === 'win32' ? wrapInIcoFile(image) : image).toString('base64'),
    // macOS draws it in the colour of its menu bar.
    isTemplateIcon: process.platform === 'darwin',
    title: '',
    tooltip,
    items: menu.map(describeItem),
  }
  child.stdin.write(`${JSON.stringify(description)}\n`)

  return {
    async destroy() {
      child.stdin.end()
      const endTimer = setTimeout(() => child.kill(), END_TIMEOUT)
      await ended.promise
      clearTimeout(endTimer)
    },
  }
}

function describeItem(item: TrayMenuItem, index: number) {
  return { title: item === 'separator' ? '<SEPARATOR>' : item.label, tooltip: '', enabled: true, __id: index }
}

function trayProgram(): string {
  const name = process.platform === 'darwin' ? 'tray_darwin_release' : 'tray_windows_release.exe'
  const folder = path.dirname(createRequire(import.meta.url).resolve('systray2/package.json'))
  const program = path.join(folder, 'traybin', name)
  try {
    accessSync(program, constants.X_OK)
  } catch {
    // Its package was published without the permission.
    chmodSync(program, 0o755)
  }
  return program
}

/** Windows takes no other format for tray icons, but one of these may hold a PNG as it is. */
function wrapInIcoFile(png: Buffer): Buffer {
  const header = Buffer.alloc(22)
  header.writeUInt16LE(1, 2) // an icon
  header.writeUInt16LE(1, 4) // with one image
  // Its width and height; 0 stands for 256 and more.
  for (const [at, side] of [png.readUInt32BE(16), png.readUInt32BE(20)].entries()) {
    header.writeUInt8(side < 256 ? side : 0, 6 + at)
  }
  header.writeUInt16LE(1, 10) // colour planes
  header.writeUInt16LE(32, 12) // bits a pixel
  header.writeUInt32LE(png.length, 14)
  header.writeUInt32LE(header.length, 18)
  return Buffer.concat([header, png])
}
