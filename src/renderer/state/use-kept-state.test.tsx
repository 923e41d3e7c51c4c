/*
 * Draws a component that shows one kept draft, and follows its value from the setter to the page
 * and into the store, first a faked host, then localStorage. The kept values live in a module, so
 * they outlast a test and are forgotten after it. Saves wait on fake timers, which the tests
 * advance by hand.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { forgetKeptState, loadKeptState, setKeptState } from './kept-state.ts'
import { useKeptState } from './use-kept-state.ts'

let setDraft: (text: string | undefined) => void

function Draft({ tabId }: { tabId: string }) {
  const [draft, setValue] = useKeptState(`draft:${tabId}`, 'nothing yet')
  setDraft = setValue
  return draft
}

const container = document.createElement('div')
const root = createRoot(container)
const draw = (tabId: string) => act(() => root.render(<Draft tabId={tabId} />))

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
})
afterEach(() => {
  for (const tabId of ['1', '2']) setKeptState(`draft:${tabId}`, undefined)
  // Runs the save that the forgetting has scheduled. Dropped with the fake clock, it would leave
  // kept-state's `timer` set, and later changes would schedule none.
  vi.runAllTimers()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('every name has a value of its own, which the host gets soon', async () => {
  const invoke = vi.fn(async (_channel: string, _entries?: object) => ({ 'draft:2': '"from before"' }))
  vi.stubGlobal('hostChannels', { invoke })
  await loadKeptState()
  draw('1')
  expect(container.textContent).toBe('nothing yet')
  act(() => setDraft('a'))
  act(() => setDraft('ab'))
  expect(container.textContent).toBe('ab')
  draw('2')
  expect(container.textContent).toBe('from before')
  act(() => setDraft(undefined))
  expect(container.textContent).toBe('nothing yet')

  invoke.mockRejectedValueOnce(new Error('database is locked'))
  const reportError = vi.spyOn(console, 'error').mockImplementation(() => {})
  // The async form also lets the rejection reach its handler, which puts both names back among the
  // unsaved.
  await vi.advanceTimersByTimeAsync(500)
  expect(reportError).toHaveBeenCalledOnce()
  act(() => setDraft('c'))
  dispatchEvent(new Event('pagehide'))
  expect(invoke.mock.calls.slice(1)).toEqual([
    ['page-state:save', { 'draft:1': '"ab"', 'draft:2': null }],
    ['page-state:save', { 'draft:1': '"ab"', 'draft:2': '"c"' }],
  ])
})

test('a page without a desktop host keeps its state in the browser, as long as what it is about', async () => {
  draw('1')
  act(() => setDraft('type'))
  vi.advanceTimersByTime(400)
  act(() => setDraft('typed'))
  // The wait counts from the first change, 400 + 100 ms; the second one doesn't restart it.
  vi.advanceTimersByTime(100)
  expect({ ...localStorage }).toEqual({ 'page-state:draft:1': '"typed"' })
  localStorage.setItem('page-state:draft:1', '"stored"')
  // Replaces the kept value without telling the listeners, so only another drawing shows it.
  await loadKeptState()
  draw('2')
  draw('1')
  expect(container.textContent).toBe('stored')

  act(() => forgetKeptState('1'))
  vi.advanceTimersByTime(500)
  expect(localStorage).toHaveLength(0)
})
