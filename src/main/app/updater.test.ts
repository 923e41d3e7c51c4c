/*
 * Drives Updater with mocked releases, restart and page, on fake timers, so the pause before the
 * automatic installation passes when a test advances the clock. The tests watch what the page is
 * told and whether an installation follows the download.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PageEvents } from '#main/utils/page-events.ts'
import type { DesktopContext } from './desktop.ts'
import { Updater } from './updater.ts'

const releases = { findLatest: vi.fn(), download: vi.fn(), install: vi.fn() }
const restart = vi.fn()
const send = vi.fn()
let updater: Updater

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  releases.findLatest.mockResolvedValue({ version: '2.0.0', isNewer: true })
  const desktop = { shell: { restart }, setQuitting: vi.fn() } as unknown as DesktopContext
  updater = new Updater(releases, desktop, new PageEvents({ isDestroyed: () => false, send }))
})
afterEach(() => {
  vi.useRealTimers()
  // Drops the implementations set by one test, such as a rejecting download, before the next.
  vi.resetAllMocks()
})

test('a download is installed once, after the page has heard of it', async () => {
  releases.download.mockImplementation(async (_version, onProgress) => onProgress(50))
  expect(await updater.check()).toEqual({ isUpdateAvailable: true, updateInfo: { version: '2.0.0' } })
  await updater.download()
  expect(send.mock.calls).toEqual([
    ['update-available', { version: '2.0.0' }],
    ['update-download-progress', { percent: 50 }],
    ['update-downloaded', undefined],
  ])
  expect(restart).not.toHaveBeenCalled()
  // Two installations meet here: the one by hand starts at once, the automatic one comes after 150
  // ms and finds the restart already under way.
  await Promise.all([updater.install(), vi.advanceTimersByTimeAsync(150)])
  expect(releases.install).toHaveBeenCalledExactlyOnceWith('2.0.0')
  expect(restart).toHaveBeenCalledOnce()
})

test('a failure is told to page and caller, and nothing is installed', async () => {
  await expect(updater.install()).rejects.toThrow()
  releases.download.mockImplementation(async () => {
    // A check that fails during the download cancels the automatic installation, though the
    // download itself succeeds.
    releases.findLatest.mockRejectedValue(new Error('offline'))
    await updater.check().catch(() => {})
  })
  await updater.download()
  await vi.advanceTimersByTimeAsync(1000)
  expect(releases.install).not.toHaveBeenCalled()

  releases.download.mockRejectedValue(new Error('disk full'))
  releases.findLatest.mockResolvedValue({ version: '2.0.0', isNewer: true })
  await expect(updater.download()).rejects.toThrow('disk full')
  expect(send).toHaveBeenLastCalledWith('update-error', { message: 'disk full' })
})
