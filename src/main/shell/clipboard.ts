/*
 * Writes text and images to the system's clipboard and reads text back. Text goes through a
 * library on every platform. An image arrives as the path of a PNG file and takes that library on
 * macOS, a PowerShell script on Windows and an external program on Linux, whose failure becomes a
 * thrown error.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { open } from 'node:fs/promises'
import type { DesktopShell } from './desktop-shell.ts'
import { runPowerShell } from './system-program.ts'

// Loaded on first use: it would take a good part of the start-up's time.
const loadClipboard = async () => (await import('clipboardy')).default

export const clipboard: DesktopShell['clipboard'] = {
  writeText: async (text) => (await loadClipboard()).write(text),
  readText: async () => (await loadClipboard()).read(),
  async writeImage(pngFile) {
    if (process.platform === 'darwin') return (await loadClipboard()).writeImages([pngFile])
    if (process.platform === 'win32') return await writeImageOnWindows(pngFile)
    await writeImageOnLinux(pngFile)
  },
}

async function writeImageOnLinux(pngFile: string): Promise<void> {
  const [program, ...options] = process.env.WAYLAND_DISPLAY
    ? ['wl-copy', '--type', 'image/png']
    : ['xclip', '-selection', 'clipboard', '-target', 'image/png']
  // The child gets this descriptor as its standard input, so the file must be open when it is
  // spawned.
  await using image = await open(pngFile)
  // The program stays to serve the image, so nothing may wait for its output to end.
  const child = spawn(program, options, { stdio: [image.fd, 'ignore', 'ignore'] })
  // `once` rejects when the child emits `error`. ENOENT means that the program isn't installed and
  // becomes an installation hint.
  const [exitCode] = await once(child, 'exit').catch((error) => {
    if (error.code !== 'ENOENT') throw error
    const debianPackage = program === 'xclip' ? 'xclip' : 'wl-clipboard'
    throw new Error(`复制图片需要 ${program}，请先安装（例如：sudo apt-get install ${debianPackage}）`)
  })
  if (exitCode !== 0) throw new Error(`${program} 无法写入剪贴板（${exitCode}）`)
}

const WINDOWS_SCRIPT = `
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
$image = [System.Drawing.Image]::FromFile($env:KORVANE_IMAGE)
[System.Windows.Forms.Clipboard]::SetImage($image)`

async function writeImageOnWindows(pngFile: string): Promise<void> {
  // The path travels in an environment variable, so quotation marks in it can't change the script.
  const result = await runPowerShell(WINDOWS_SCRIPT, { KORVANE_IMAGE: pngFile })
  if (result?.exitCode !== 0) throw new Error(`无法写入剪贴板: ${result?.errorOutput.trim()}`)
}
