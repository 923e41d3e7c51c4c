/*
 * Runs the toast host together with the functions that feed it, and reads the result from the
 * document. Time is faked, so that each duration can be passed in exact steps.
 */
import { act } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { renderPage } from '#test/support/render.tsx'
import { GlobalToastHost } from './GlobalToastHost.tsx'
import { notifyCustomerMessage } from './notify-customer-message.ts'
import { dismissToast, showToast } from './toast.ts'

afterEach(() => vi.useRealTimers())

/**
 * The texts in the order of the stack; the marks are expected to add no text of their own.
 */
const shown = () => [...document.querySelectorAll('.global-toast')].map(({ textContent }) => textContent)
/**
 * Timers that fire here set state, so `act` is needed to have it drawn before the next check.
 */
const pass = (milliseconds: number) => act(async () => vi.advanceTimersByTime(milliseconds))

it('shows the newest five, replaces by id in place, and keeps what is persistent', async () => {
  await renderPage(<GlobalToastHost />)
  vi.useFakeTimers()
  await act(async () => {
    showToast('loading', 'importing', { id: 'import', persistent: true })
    // With the import that makes six toasts, so the oldest falls out although it is persistent.
    for (const text of ['1', '2', '3', '4', '5']) showToast('success', text)
  })
  expect(shown()).toEqual(['1', '2', '3', '4', '5'])
  await pass(3000)
  expect(shown()).toEqual([])

  await act(async () => {
    showToast('loading', 'importing', { id: 'import', persistent: true })
    showToast('success', 'copied', { duration: 10_000 })
  })
  // After 9000 ms the copied toast has 1000 left, and the import has no timer at all.
  await pass(9000)
  expect(shown()).toEqual(['importing', 'copied'])
  // The replacement isn't persistent, so it gets the default 3000 ms, counted from now. It keeps
  // the first place although it is newer than its neighbour.
  await act(async () => showToast('success', 'imported', { id: 'import' }))
  expect(shown()).toEqual(['imported', 'copied'])
  await pass(3000)
  expect(shown()).toEqual([])

  await act(async () => showToast('loading', 'deleting', { id: 'delete', persistent: true }))
  await act(async () => dismissToast('delete'))
  expect(shown()).toEqual([])
})

it('a customer’s message is cut, and a click on it leads there once', async () => {
  // The sound that comes with the message warns on the console when it can't be played.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const open = vi.fn()
  const page = await renderPage(<GlobalToastHost />)
  // The empty title brings the fallback name, and 51 characters are one more than is shown.
  await act(async () => notifyCustomerMessage({ title: '' }, 'a'.repeat(51), true, open))
  await page.click(`📨 智能客服: ${'a'.repeat(50)}...`)
  expect(open).toHaveBeenCalledOnce()
  // The click has also removed the toast, well before its ten seconds are over.
  expect(shown()).toEqual([])
})
