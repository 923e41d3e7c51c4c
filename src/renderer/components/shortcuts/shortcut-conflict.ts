/*
 * Looks through the other bindings for one whose keys match the given ones, and answers with the
 * first in the order of `getAllBindings`. Keys are compared in a normal form for the current
 * system, and a match counts only if both bindings could apply at the same moment. That is judged
 * from their conditions, to which some scopes add one of their own.
 */
import { parseKeyCombo, resolveModifier } from '#renderer/shortcuts/key-combo.ts'
import type { KeybindingStore } from '#renderer/shortcuts/keybinding-store.ts'
import type { ShortcutBinding, ShortcutCondition } from '#renderer/shortcuts/shortcut-command.ts'
import type { ShortcutOs } from '#renderer/shortcuts/shortcut-context.ts'

export interface ShortcutConflict {
  bindingId: string
  /** As the other binding has it written. */
  key: string
}

/** The first other binding that one of the key combinations would run as well. */
export function findShortcutConflict(
  keybindings: KeybindingStore,
  bindingId: string,
  keys: readonly string[],
): ShortcutConflict | undefined {
  const binding = keybindings.getBinding(bindingId)
  // An unknown id answers the same as no conflict.
  if (!binding) return undefined
  const forms = keys.map((key) => keyComparisonForm(key, keybindings.os))
  for (const other of keybindings.getAllBindings()) {
    if (other.id === bindingId || !keybindings.isAvailable(other) || contextsExclude(binding, other)) continue
    const key = keybindings
      .getEffectiveKeys(other)
      .find((key) => forms.includes(keyComparisonForm(key, keybindings.os)))
    if (key !== undefined) return { bindingId: other.id, key }
  }
  return undefined
}

/** Equal for key strings that mean the same keys on this system. */
function keyComparisonForm(keys: string, os: ShortcutOs): string {
  const combo = parseKeyCombo(keys)
  // Objects can't be compared by content with `===`, so a parsed combination becomes JSON. Text
  // that doesn't parse still matches itself, apart from case and outer spaces.
  return combo ? JSON.stringify(resolveModifier(combo, os)) : keys.trim().toLowerCase()
}

/** Whether the two bindings can never apply at the same moment. */
function contextsExclude(a: ShortcutBinding, b: ShortcutBinding): boolean {
  const [first, second] = [getRequirements(a), getRequirements(b)]
  // Different scopes alone don't exclude each other; a contradiction must be found. A `sidebar`
  // binding requires `sidebarFocus` true, so it excludes one that has this under `none` or
  // requires another value for it.
  return (
    isForbidden(first.required, second.forbidden) ||
    isForbidden(second.required, first.forbidden) ||
    first.required.some(({ key, value }) =>
      second.required.some((other) => other.key === key && other.value !== value),
    )
  )
}

function isForbidden(required: ShortcutCondition[], forbidden: ShortcutCondition[]): boolean {
  return required.some(({ key, value }) =>
    forbidden.some((condition) => condition.key === key && condition.value === value),
  )
}

function getRequirements({ scope, when }: ShortcutBinding) {
  // A copy, as the pushes below would otherwise change the binding's own `when.all`.
  const required = [...(when?.all ?? [])]
  if (scope === 'filePreview' || scope === 'fileEditor') {
    required.push({ key: 'filePreviewFocus', value: true })
  }
  if (scope === 'sidebar') required.push({ key: 'sidebarFocus', value: true })
  return { required, forbidden: when?.none ?? [] }
}
