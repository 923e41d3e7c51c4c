import type { ShortcutScopeName } from './shortcut-context.ts'

/** Something open above the page. Escape closes the one opened last. */
export interface ShortcutLayer {
  /** A layer registered under the same id takes the place of the earlier one. */
  id: string
  type: 'modal' | 'confirmDialog' | 'commandPalette' | 'transient' | 'contextMenu'
  scope: ShortcutScopeName
  /** Only shortcuts of its own scope and of commands that it owns work meanwhile. */
  blocksLowerScopes: boolean
  /** Absent when only its own buttons close it. */
  dismiss?: () => void
}
