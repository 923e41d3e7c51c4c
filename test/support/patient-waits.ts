import { vi } from 'vitest'

// What a test waits for comes at once, but not on a busy machine. Vitest has a setting for `expect.poll` only.
const { waitFor } = vi
vi.waitFor = (callback, options = 10_000) => waitFor(callback, options)
