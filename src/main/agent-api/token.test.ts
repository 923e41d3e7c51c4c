/*
 * Exercises the token file and the admin routes over it in a temporary home directory, so no real
 * token is read or overwritten. The first test moves one file through the three sources of a
 * token, and each step starts from what the one before left behind.
 */
import { chmodSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import express from 'express'
import { beforeEach, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { createAgentApiAdminRouter } from './admin-router.ts'
import { getTokenFile, initializeAgentApiTokenFile, isCurrentToken, regenerateToken } from './token.ts'

provideTemporaryHome()
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
})

test('the token comes from the environment, the file or chance, and only its owner may read it', () => {
  // Blank counts as unset after trimming, and no file exists yet, so 32 random bytes become 64 hex
  // digits.
  vi.stubEnv('AGENT_API_TOKEN', '  ')
  const { token, source } = initializeAgentApiTokenFile()
  expect([source, token]).toEqual(['generated', expect.stringMatching(/^[\da-f]{64}$/)])
  writeFileSync(getTokenFile(), `${token}\n`)
  expect(initializeAgentApiTokenFile()).toEqual({ token, source: 'existing-file' })
  expect(isCurrentToken(token)).toBe(true)

  // The mode passed to a write applies only when the file is created, so one that others can read
  // must be tightened separately.
  chmodSync(getTokenFile(), 0o644)
  vi.stubEnv('AGENT_API_TOKEN', 'fixed ')
  expect(initializeAgentApiTokenFile()).toEqual({ token: 'fixed', source: 'environment' })
  expect(readFileSync(getTokenFile(), 'utf8')).toBe('fixed')
  if (process.platform !== 'win32') expect(statSync(getTokenFile()).mode & 0o777).toBe(0o600)
  expect(process.env.AGENT_API_TOKEN).toBeUndefined()

  const renewed = regenerateToken()
  expect([isCurrentToken('fixed'), isCurrentToken(renewed)]).toEqual([false, true])
  // A blank file still counts as existing and isn't replaced. Its empty token matches nothing, not
  // even an empty one presented.
  writeFileSync(getTokenFile(), ' \n')
  expect([initializeAgentApiTokenFile().token, isCurrentToken('')]).toEqual(['', false])
})

test('an administrator sees and renews the token', async () => {
  const server = express().use('/admin', createAgentApiAdminRouter()).listen(0, '127.0.0.1')
  try {
    await vi.waitFor(() => expect(server.listening).toBe(true))
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/admin/token`
    // Mounting the router creates no token, so reading fails until a refresh writes one.
    expect(existsSync(getTokenFile())).toBe(false)
    const missing = await fetch(address)
    expect([missing.status, missing.headers.get('X-Request-Id')]).toEqual([500, expect.any(String)])
    const renewed = await (await fetch(`${address}/refresh`, { method: 'POST' })).json()
    expect(renewed).toMatchObject({ success: true, token: readFileSync(getTokenFile(), 'utf8') })
    expect(await (await fetch(address)).json()).toMatchObject({ token: Object(renewed).token })
  } finally {
    server.close()
  }
})
