import type { LucideIcon } from 'lucide-react'

interface IconProps {
  icon: LucideIcon
  /** For dense rows: 14 px in place of 16. */
  small?: boolean
  className?: string
}

/** Every pictogram of the page: one size, one stroke, no voice of its own. */
export function Icon({ icon: Drawing, small, className = '' }: IconProps) {
  return (
    <Drawing className={`icon ${small ? 'sm' : ''} ${className}`} strokeWidth={1.75} aria-hidden="true" />
  )
}
