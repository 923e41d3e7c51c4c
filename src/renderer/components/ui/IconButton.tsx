import type { LucideIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import type { ShortcutPresentation } from '#renderer/shortcuts/command-handler.ts'

interface IconButtonProps extends ComponentProps<'button'> {
  icon: LucideIcon
  /** Its name, which also shows under the pointer. */
  label: string
  small?: boolean
  /** Something turns in place of the icon. */
  isBusy?: boolean
  /** The keys of the command that it runs: what `useShortcutLabel` answers. */
  shortcut?: ShortcutPresentation
}

export function IconButton({
  icon,
  label,
  small,
  isBusy,
  shortcut,
  className = '',
  children,
  ...attributes
}: IconButtonProps) {
  return (
    <Tooltip content={shortcut ? `${label}  ${shortcut.label}` : label}>
      <button
        type="button"
        aria-label={label}
        aria-keyshortcuts={shortcut?.ariaKeyShortcuts}
        aria-busy={isBusy}
        {...attributes}
        className={`icon-btn ${small ? 'sm' : ''} ${className}`}
      >
        {isBusy ? <i className="spinner" /> : <Icon icon={icon} small={small} />}
        {children}
      </button>
    </Tooltip>
  )
}
