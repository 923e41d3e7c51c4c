import type { ReactNode } from 'react'

interface ChoiceIconProps {
  checked: boolean
}

/** The mark of a row that is a check box as a whole: the row has the name and the state. */
export function SettingsCheckboxIcon({ checked }: ChoiceIconProps) {
  return (
    <ChoiceFrame checked={checked}>
      <rect x="3" y="3" width="18" height="18" rx="2" />
      {checked && <path d="m8 12 3 3 5-6" />}
    </ChoiceFrame>
  )
}

export function SettingsRadioIcon({ checked }: ChoiceIconProps) {
  return (
    <ChoiceFrame checked={checked}>
      <circle cx="12" cy="12" r="9" />
      {checked && <circle cx="12" cy="12" r="4" fill="currentColor" stroke="none" />}
    </ChoiceFrame>
  )
}

function ChoiceFrame({ checked, children }: ChoiceIconProps & { children: ReactNode }) {
  return (
    <svg
      width="14"
      height="14"
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth="2"
      strokeLinecap="round"
      strokeLinejoin="round"
      style={{ flex: 'none', color: checked ? 'var(--accent)' : 'var(--text-3)' }}
      aria-hidden="true"
    >
      {children}
    </svg>
  )
}
