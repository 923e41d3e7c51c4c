/*
 * Draws the toasts that other code announces through `subscribeToasts`. Each record either
 * dismisses an id, replaces the toast with that id in its place, or joins the end of the list. The
 * list is React state, while the timers that end toasts live in a ref, keyed by the same ids. A
 * toast leaves by its timer, a click, a dismissal, or when newer ones push it out.
 */
import { CircleAlert, CircleCheck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { subscribeToasts, type Toast, type ToastRecord } from './toast.ts'
import './global-toast.css'

interface ShownToast extends Toast {
  id: string
}

const MOST_SHOWN = 5
const DURATION = 3000

/** The one place where toasts appear. */
export function GlobalToastHost() {
  const [toasts, setToasts] = useState<ShownToast[]>([])
  // Ids to running timeouts. Persistent toasts have no entry.
  const timers = useRef(new Map<string, number>())
  // Tells apart toasts without an id that come in the same millisecond.
  const counter = useRef(0)

  const remove = (id: string) => {
    // Clearing an undefined timer does nothing, so persistent and unknown ids can take this path
    // too.
    clearTimeout(timers.current.get(id))
    timers.current.delete(id)
    setToasts((toasts) => toasts.filter((toast) => toast.id !== id))
  }
  const show = (record: ToastRecord) => {
    if ('dismiss' in record) return remove(record.id)
    const id = record.id ?? `toast-${Date.now()}-${counter.current++}`
    const toast = { ...record, id }
    // The updater form sees the latest list even when several toasts arrive before the next
    // render. Only a new id can push others out: a sixth toast drops the first. The timer of a
    // dropped toast runs on, and then finds nothing to remove.
    setToasts((toasts) =>
      toasts.some((shown) => shown.id === id)
        ? toasts.map((shown) => (shown.id === id ? toast : shown))
        : [...toasts, toast].slice(-MOST_SHOWN),
    )
    // The timer of the toast that was replaced has to go, or it would remove its successor too
    // early. This also covers a timed toast that a persistent one replaces.
    clearTimeout(timers.current.get(id))
    if (!toast.persistent) timers.current.set(id, window.setTimeout(remove, toast.duration ?? DURATION, id))
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: both work on refs and on the state's own updates.
  useEffect(() => {
    const unsubscribe = subscribeToasts(show)
    // Without this, timers would still set state after the host is gone.
    return () => {
      unsubscribe()
      for (const timer of timers.current.values()) clearTimeout(timer)
    }
  }, [])

  // Always there: screen readers only tell of changes inside what they know.
  return (
    <div className="global-toast-stack" aria-live="polite">
      {toasts.map(({ id, type, text, onClick }) => {
        const className = `global-toast global-toast-${type}`
        const content = (
          <>
            <ToastMark type={type} />
            {type === 'success' ? text.replace(/^✅ /, '') : text}
          </>
        )
        // A toast that can be clicked is a real button, so the keyboard reaches it too.
        return onClick ? (
          <button
            type="button"
            key={id}
            className={className}
            onClick={() => {
              // The action comes first; the removal then ends the timer as well.
              onClick()
              remove(id)
            }}
          >
            {content}
          </button>
        ) : (
          <div key={id} className={className}>
            {content}
          </div>
        )
      })}
    </div>
  )
}

function ToastMark({ type }: { type: Toast['type'] }) {
  if (type === 'loading') return <i className="spinner global-toast-spinner" aria-hidden="true" />
  if (type === 'success') return <Icon icon={CircleCheck} />
  // Customer messages get no mark.
  return type === 'error' ? <Icon icon={CircleAlert} /> : null
}
