// The program for daily work: its page reloads and its host restarts when their sources change.
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { createServer } from 'vite'
import { CONTENT_SECURITY_POLICY } from '#main/shell/window/page-requests.ts'

// The built page's policy. Only the scripts that the development server puts into the page are let in besides.
const cspNonce = randomUUID()
const policy = CONTENT_SECURITY_POLICY.replace("script-src 'self'", `$& 'nonce-${cspNonce}'`)
const server = await createServer({
  html: { cspNonce },
  server: { headers: { 'Content-Security-Policy': policy } },
})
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
