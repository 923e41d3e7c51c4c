/*
 * Tests the guard that decides whether the user may leave unsaved changes behind. The table pairs
 * each answer to its question with saves that succeed, fail or throw; the other test follows one
 * guard as pages register and go. A plain function answers in place of the dialog.
 */
import { expect, it, vi } from 'vitest'
import type { ConfirmChoice, ConfirmRequest } from '#renderer/components/ConfirmDialog/confirm-request.ts'
import { createUnsavedChanges } from './unsaved-changes.ts'

const broken = () => {
  throw new Error('broken')
}

// Saves run in order and stop at the first that answers false or throws: [false, true] calls one
// and forbids leaving. An answer of undefined counts as saved, so [undefined, true] calls both.
it.each<{ choice: ConfirmChoice; saves: unknown[]; called: number; mayLeave: boolean }>([
  { choice: 'cancel', saves: [true], called: 0, mayLeave: false },
  { choice: 'discard', saves: [true], called: 0, mayLeave: true },
  { choice: 'save', saves: [undefined, true], called: 2, mayLeave: true },
  { choice: 'save', saves: [false, true], called: 1, mayLeave: false },
  { choice: 'save', saves: [broken, true], called: 1, mayLeave: false },
])(
  '$choice with saves that answer $saves: leaving is $mayLeave',
  async ({ choice, saves, called, mayLeave }) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const guard = createUnsavedChanges(async () => choice)
    const save = vi.fn(async (answer: unknown) => (typeof answer === 'function' ? answer() : answer))
    for (const [index, answer] of saves.entries()) {
      guard.register(`${index}`, { isDirty: () => true, save: () => save(answer) })
    }
    expect(await guard.confirmLeave()).toBe(mayLeave)
    expect(save).toHaveBeenCalledTimes(called)
  },
)

it('asks only for pages with changes, offers to save only what can be saved, and asks once at a time', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const questions: ConfirmRequest[] = []
  // Left pending so that the second `confirmLeave` arrives while the first is still saving.
  const saved = Promise.withResolvers<boolean>()
  const guard = createUnsavedChanges(async (request) => {
    questions.push(request)
    return 'save'
  })
  guard.register('clean', { isDirty: () => false })
  guard.register('broken', { isDirty: broken })
  // A page whose `isDirty` throws counts as having no changes, so it can't trap the user.
  expect(await guard.confirmLeave()).toBe(true)
  expect(questions).toEqual([])

  const remove = guard.register('form', { isDirty: () => true, save: () => saved.promise })
  const answers = [guard.confirmLeave(), guard.confirmLeave()]
  saved.resolve(false)
  expect(await Promise.all(answers)).toEqual([false, false])
  guard.register('other', { isDirty: () => true })
  await guard.confirmLeave()
  // Two labels for three calls: the overlapping pair shared one question. The later one offers no
  // save, because 'other' has none.
  expect(questions.map(({ saveLabel }) => saveLabel)).toEqual(['保存修改', undefined])

  remove()
  // Registering 'other' again replaces its earlier entry.
  guard.register('other', { isDirty: () => false })
  expect(guard.hasUnsavedChanges()).toBe(false)
})
