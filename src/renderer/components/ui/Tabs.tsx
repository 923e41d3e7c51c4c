/*
 * Draws a row of tabs of which the parent holds the chosen one. Only that tab is a stop for the
 * Tab key; the left and right arrows choose a neighbour and move the focus along.
 */
import type { KeyboardEvent, ReactNode } from 'react'

interface TabsProps<Value extends string> {
  label: string
  options: readonly { value: Value; label: ReactNode }[]
  value: Value
  onChange: (value: Value) => void
}

/** Switches what is shown below it. */
export function Tabs<Value extends string>({ label, options, value, onChange }: TabsProps<Value>) {
  const move = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (!step) return
    const index = options.findIndex((option) => option.value === value) + step
    // Wraps at both ends: of three tabs, right from the last gives 3 % 3 = 0, and left from the
    // first gives -1, which `at` counts from the end.
    const next = options.at(index % options.length)
    if (!next) return
    event.preventDefault()
    onChange(next.value)
    event.currentTarget.querySelectorAll('button')[options.indexOf(next)]?.focus()
  }
  return (
    <div role="tablist" aria-label={label} className="tabs" onKeyDown={move}>
      {options.map((option) => (
        <button
          type="button"
          role="tab"
          key={option.value}
          aria-selected={option.value === value}
          tabIndex={option.value === value ? 0 : -1}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
