/*
 * Checks how concurrent callers of `ensure` share one build, and what an invalidation or a failure
 * does to those who wait. The builds are promises that the tests settle themselves, which fixes
 * the order of events.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemPromptState } from './system-prompt-state.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

test('one build serves all who wait; a stale one is made again', async () => {
  const builds: PromiseWithResolvers<string>[] = []
  const state = new SystemPromptState(() => {
    builds.push(Promise.withResolvers<string>())
    return builds.at(-1)!.promise
  })
  const waiting = Promise.all([state.ensure(), state.ensure()])
  state.invalidate()
  // This build began at generation 0, but the invalidation has moved the counter to 1, so its
  // result is discarded and a second build starts.
  builds[0]?.resolve('旧')
  await vi.waitFor(() => expect(builds).toHaveLength(2))
  expect(state.prompt).toBe('')
  builds[1]?.resolve('新')
  await waiting
  await state.ensure()
  expect(state.prompt).toBe('新')
  expect(builds).toHaveLength(2)
})

test('a failed build is reported to its caller; who waited for it tries again', async () => {
  const build = vi.fn<() => Promise<string>>()
  build.mockRejectedValueOnce(new Error('坏')).mockResolvedValueOnce('好')
  const state = new SystemPromptState(build)
  const first = state.ensure()
  const second = state.ensure()
  await expect(first).rejects.toThrow('坏')
  await second
  expect(state.prompt).toBe('好')
})
