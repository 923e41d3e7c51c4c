import type { ReactNode } from 'react'

interface EmptyProps {
  title: ReactNode
  /** One line that explains, and at most one button. */
  children?: ReactNode
}

/** Where there is nothing to show yet. */
export function Empty({ title, children }: EmptyProps) {
  return (
    <div className="empty">
      <strong>{title}</strong>
      {children}
    </div>
  )
}
