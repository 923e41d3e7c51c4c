/*
 * Asks through both hooks under a real `ConfirmProvider` and checks which answer each button
 * gives, that Escape gives none, where the focus goes, and what becomes of a question that is
 * overtaken by another.
 */
import { expect, it } from 'vitest'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { renderPage } from '#test/support/render.tsx'
import { ConfirmProvider } from './ConfirmProvider.tsx'
import type { ConfirmRequest } from './confirm-request.ts'
import { useConfirm, useConfirmWithChoice } from './use-confirm.ts'

/**
 * Shared by the tests, so each one empties it first.
 */
const answers: unknown[] = []

function Asking({ request }: { request: ConfirmRequest }) {
  const confirm = useConfirm()
  const confirmWithChoice = useConfirmWithChoice()
  return (
    <>
      <button type="button" onClick={async () => answers.push(await confirm(request))}>
        Ask
      </button>
      <button type="button" onClick={async () => answers.push(await confirmWithChoice(request))}>
        Ask with choice
      </button>
    </>
  )
}

const renderAsking = (request: ConfirmRequest) =>
  renderPage(
    <ShortcutProvider runtime="web" os="linux">
      <ConfirmProvider>
        <Asking request={request} />
      </ConfirmProvider>
    </ShortcutProvider>,
  )

it('only a button ends the question, and the focus goes back to where it was', async () => {
  answers.length = 0
  const page = await renderAsking({ title: '删除', message: '不可恢复', saveLabel: '保存', confirmLabel: '' })
  page.control('Ask').focus()
  await page.click('Ask')
  // The name is the whole text of the dialog, so the focus is on the dialog itself and not on one
  // of its buttons.
  expect(document.activeElement).toBe(page.control('删除不可恢复取消确定保存'))
  await page.press('Escape')
  expect(answers).toEqual([])
  await page.click('保存')
  // Saving is no plain yes: `confirm` is true just for `discard`.
  expect(answers).toEqual([false])
  expect(document.activeElement).toBe(page.control('Ask'))

  for (const button of ['确定', '取消', '保存']) {
    await page.click('Ask with choice')
    await page.click(button)
  }
  // Leaves out the first entry, the `false` from the question above.
  expect(answers.slice(1)).toEqual(['discard', 'cancel', 'save'])
})

it('a second question answers the first with cancel', async () => {
  answers.length = 0
  const page = await renderAsking({ message: 'Sure?' })
  await page.click('Ask with choice')
  await page.click('Ask')
  // The overtaken question is answered while the second still waits.
  expect(answers).toEqual(['cancel'])
  await page.click('确定')
  expect(answers).toEqual(['cancel', true])
})
