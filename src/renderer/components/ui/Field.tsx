import { cloneElement, type ReactElement, type ReactNode, useId } from 'react'

interface FieldProps {
  label: ReactNode
  required?: boolean
  hint?: ReactNode
  /** What is wrong with the value. It takes the place of the hint. */
  error?: ReactNode
  /** One input, or another control that takes an `id`. */
  children: ReactElement<{ id?: string; 'aria-invalid'?: boolean; 'aria-describedby'?: string }>
}

/** A control of a form with its name, and what is to know of it. */
export function Field({ label, required, hint, error, children }: FieldProps) {
  const id = useId()
  const note = error ?? hint
  return (
    <div className="field">
      <label htmlFor={id}>
        {label}
        {required && <span className="req">*</span>}
      </label>
      {cloneElement(children, {
        id,
        'aria-invalid': error ? true : undefined,
        'aria-describedby': note ? `${id}-note` : undefined,
      })}
      {note && (
        <span id={`${id}-note`} className={error ? 'hint bad' : 'hint'}>
          {note}
        </span>
      )}
    </div>
  )
}
