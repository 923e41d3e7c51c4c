// The program for daily work: its page reloads and its host restarts when their sources change.
import { spawn } from 'node:child_process'
import { createServer } from 'vite'

const server = await createServer()
await server.listen()
const address = server.resolvedUrls?.local[0]
if (!address) throw new Error('The development server has no address.')

const host = spawn(process.execPath, ['--watch', '--watch-preserve-output', 'src/main/index.ts'], {
  env: { ...process.env, KORVANE_DEVELOPMENT_SERVER: address },
  stdio: 'inherit',
})
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => host.kill(signal))
host.on('exit', async (code) => {
  await server.close()
  process.exit(code ?? 1)
})
