import type { ReactNode } from 'react'

interface CheckRowProps {
  /** Names the choices of which only one can be taken. Without it, each row stands for itself. */
  radioGroup?: string
  checked: boolean
  disabled?: boolean
  onChange?: () => void
  children: ReactNode
  /** A second line. */
  note?: ReactNode
}

export function CheckRow({ radioGroup, checked, disabled, onChange, children, note }: CheckRowProps) {
  return (
    <label className={`check-row row ${note ? 'two' : ''}`}>
      <input
        type={radioGroup ? 'radio' : 'checkbox'}
        name={radioGroup}
        className="check"
        checked={checked}
        disabled={disabled}
        onChange={onChange}
      />
      <span className="grow">
        <span className="truncate">{children}</span>
        {note && <span className="meta truncate">{note}</span>}
      </span>
    </label>
  )
}
