import type { ComponentProps } from 'react'
import type { ShortcutScopeName } from './shortcut-context.ts'

interface ShortcutScopeProps extends ComponentProps<'div'> {
  scope: ShortcutScopeName
  /** Names the control itself, where the scope alone doesn't tell enough. */
  owner?: string
}

/** The area in which shortcuts of the scope apply. */
export function ShortcutScope({ scope, owner, ...attributes }: ShortcutScopeProps) {
  return <div {...attributes} data-shortcut-scope={scope} data-shortcut-owner={owner} />
}
