/*
 * Draws a message with the icon and class of its kind; only an error gets the role `alert`.
 */
import { CircleAlert, Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'

/**
 * Its keys are the allowed kinds, and serve as class names too.
 */
const ICONS = { info: Info, warning: TriangleAlert, error: CircleAlert }

interface NoticeProps {
  kind?: keyof typeof ICONS
  children: ReactNode
}

/** What must be read, at the place that it is about. */
export function Notice({ kind = 'info', children }: NoticeProps) {
  return (
    <div className={`notice ${kind}`} role={kind === 'error' ? 'alert' : undefined}>
      <Icon icon={ICONS[kind]} />
      <div className="grow">{children}</div>
    </div>
  )
}
