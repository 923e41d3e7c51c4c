import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'

let server: ChildProcess | undefined

/** On Linux the windows of the tests open on a display of their own, or on none where Xvfb isn't installed. */
export async function setup() {
  if (process.platform !== 'linux') return
  delete process.env.DISPLAY
  server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1400x900x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  try {
    await once(server, 'spawn')
  } catch {
    server = undefined
    return
  }
  const [number] = await once(server.stdio[3] as NodeJS.ReadableStream, 'data')
  process.env.DISPLAY = `:${String(number).trim()}`
}

export function teardown() {
  server?.kill()
}
