/*
 * Turns a question into a promise that a button press resolves. `ask` stores the request, which
 * makes the dialog appear, and keeps the promise's resolver in `answer`; `choose` removes the
 * dialog and calls that resolver. Both functions handed out through the context share this one
 * slot.
 */
import { type ReactNode, useMemo, useRef, useState } from 'react'
import { useShortcutContext } from '#renderer/shortcuts/use-shortcuts.ts'
import { ConfirmDialog } from './ConfirmDialog.tsx'
import type { ConfirmChoice, ConfirmRequest } from './confirm-request.ts'
import { ConfirmContext } from './use-confirm.ts'

/** Holds the page's one confirmation. A second question answers the first with `cancel`. */
export function ConfirmProvider({ children }: { children: ReactNode }) {
  const [request, setRequest] = useState<ConfirmRequest>()
  const answer = useRef<(choice: ConfirmChoice) => void>(undefined)
  useShortcutContext({ confirmDialogVisible: request !== undefined }, { confirmDialogVisible: false })

  // Made once, so that opening a dialog doesn't rerender everything that reads the context.
  const questions = useMemo(() => {
    const ask = (request: ConfirmRequest) => {
      // Has to come before the new resolver replaces the old one, or the first asker would wait
      // for ever.
      answer.current?.('cancel')
      setRequest(request)
      return new Promise<ConfirmChoice>((resolve) => {
        answer.current = resolve
      })
    }
    return {
      confirm: async (request: ConfirmRequest | string) =>
        (await ask(typeof request === 'string' ? { message: request } : request)) === 'discard',
      confirmWithChoice: ask,
    }
  }, [])

  const choose = (choice: ConfirmChoice) => () => {
    setRequest(undefined)
    answer.current?.(choice)
    // Cleared so that the next question finds no earlier asker to cancel.
    answer.current = undefined
  }

  return (
    <ConfirmContext value={questions}>
      {children}
      {request && (
        <ConfirmDialog
          {...request}
          onCancel={choose('cancel')}
          onConfirm={choose('discard')}
          onSave={choose('save')}
        />
      )}
    </ConfirmContext>
  )
}
