/*
 * Checks that openExternal and openPath reject bad targets before any system program is started.
 */
import { expect, test } from 'vitest'
import { openExternal, openPath } from './open.ts'

// '/etc/passwd' has no protocol, so new URL already throws.
test.each(['file:///etc/passwd', 'javascript:alert(1)', 'vscode://x', 'data:text/html,x', '/etc/passwd'])(
  '%s is not handed to the system browser',
  async (address) => {
    await expect(openExternal(address)).rejects.toThrow()
  },
)

test('opening a file that is gone fails', async () => {
  await expect(openPath('/no/such/file')).rejects.toThrow('/no/such/file')
})
