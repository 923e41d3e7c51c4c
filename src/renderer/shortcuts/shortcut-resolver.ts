/*
 * Turns a key press into at most one started command. The candidates shrink step by step: matching
 * keys, available bindings, those that a blocking layer lets through, then focus, conditions and
 * enabled handlers; the highest score among the rest wins. The order matters, because the step at
 * which the list runs empty decides the status and whether the page still gets the key. The
 * resolver keeps no state of its own between presses and reads focus, layers and keys from the
 * shared stores.
 */
import type { CommandRegistry } from './command-registry.ts'
import { matchesKeyCombo } from './key-combo.ts'
import type { CommandBinding, KeybindingStore } from './keybinding-store.ts'
import type { ShortcutCondition, ShortcutConditions } from './shortcut-command.ts'
import { COMMANDS_BY_ID } from './shortcut-commands.ts'
import type { ShortcutContext } from './shortcut-context.ts'
import { isEditableTarget, type ShortcutContextStore } from './shortcut-context-store.ts'
import type { ShortcutLayerStack } from './shortcut-layer.ts'

export type ShortcutResolution =
  /** Only `blocked`, `ambiguous` and `executed` keys can have been swallowed. */
  | { status: 'noMatch' | 'passThrough' | 'blocked' | 'ambiguous' }
  | { status: 'executed'; binding: CommandBinding }

/** Finds the one binding that a key press runs, if any. */
export class ShortcutResolver {
  readonly #commands: CommandRegistry
  readonly #keybindings: KeybindingStore
  readonly #context: ShortcutContextStore
  readonly #layers: ShortcutLayerStack

  constructor(
    commands: CommandRegistry,
    keybindings: KeybindingStore,
    context: ShortcutContextStore,
    layers: ShortcutLayerStack,
  ) {
    this.#commands = commands
    this.#keybindings = keybindings
    this.#context = context
    this.#layers = layers
  }

  resolve(event: KeyboardEvent): ShortcutResolution {
    const context = this.#context.getSnapshot()
    if (event.isComposing || context.isComposing || context.shortcutCaptureActive)
      return { status: 'noMatch' }

    // Escape goes to the newest layer before the bindings are looked at, and is swallowed even if
    // that layer has no `dismiss`.
    const top = this.#layers.getTop()
    if (top && event.key === 'Escape') {
      consume(event)
      top.dismiss?.()
      return { status: 'blocked' }
    }

    const matched = this.#keybindings
      .getAllBindings()
      .filter((binding) =>
        this.#keybindings.getEffectiveKeys(binding).some((keys) => matchesKeyCombo(event, keys, context.os)),
      )
    if (matched.length === 0) return { status: 'noMatch' }
    const available = matched.filter((binding) => this.#keybindings.isAvailable(binding))
    if (available.length === 0) return { status: 'passThrough' }

    // This needn't be the top layer: with a menu open above a dialog, the dialog's scope and id
    // still decide.
    const layer = this.#layers.getBlocking()
    const reachable = layer
      ? available.filter(
          (binding) =>
            binding.scope === layer.scope || this.#commands.isOwnedByLayer(binding.commandId, layer.id),
        )
      : available
    if (reachable.length === 0) {
      consume(event)
      return { status: 'blocked' }
    }

    const isEditable = isEditableTarget(event.target)
    const [winner, second] = reachable
      .filter(
        (binding) =>
          (!isEditable || binding.allowInEditable) &&
          (binding.scope === 'app' || context.focusPath.includes(binding.scope)) &&
          matchesWhen(binding.when, context) &&
          this.#commands.isEnabled(binding.commandId, ...valuesOf(binding)),
      )
      .sort((a, b) => bindingScore(b, context) - bindingScore(a, context))
    if (!winner) {
      // One reachable binding that consumes on match is enough to keep the key from the page, even
      // though none runs.
      if (reachable.some(consumesOnMatch)) consume(event)
      return { status: 'blocked' }
    }
    // The list is sorted by falling score, so comparing the first two is enough to find a tie for
    // first place.
    if (second && bindingScore(second, context) === bindingScore(winner, context)) {
      consume(event)
      console.error('[shortcuts] Ambiguous keybinding', winner.id, second.id)
      return { status: 'ambiguous' }
    }
    // Checked only now, since whether a held key may repeat depends on the winning command.
    if (event.repeat && !COMMANDS_BY_ID.get(winner.commandId)?.repeatable) {
      consume(event)
      return { status: 'blocked' }
    }

    const attempt = this.#commands.tryExecute(winner.commandId, ...valuesOf(winner))
    if (attempt.status !== 'accepted') {
      if (consumesOnMatch(winner)) consume(event)
      return { status: 'blocked' }
    }
    // Swallowed without waiting for the command: after the event's dispatch, `preventDefault`
    // would come too late.
    consume(event)
    attempt.completion.catch((error) =>
      console.error(`[shortcuts] Command failed: ${winner.commandId}`, error),
    )
    return { status: 'executed', binding: winner }
  }
}

function consume(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

function consumesOnMatch({ consume }: CommandBinding): boolean {
  return consume !== 'onExecute'
}

/**
 * Without a payload the command gets no argument at all, rather than an `undefined` one; `null` is
 * passed on.
 */
function valuesOf({ payload }: CommandBinding): unknown[] {
  return payload === undefined ? [] : [payload]
}

export function matchesWhen(conditions: ShortcutConditions | undefined, context: ShortcutContext): boolean {
  const holds = ({ key, value }: ShortcutCondition) => context[key] === value
  // A missing `any` holds, but an empty list fails, because `some` finds nothing in it.
  const { all = [], any, none = [] } = conditions ?? {}
  return all.every(holds) && (any?.some(holds) ?? true) && !none.some(holds)
}

/** The inner scope wins, unless a priority says otherwise. */
function bindingScore({ priority = 0, scope }: CommandBinding, { focusPath }: ShortcutContext): number {
  const position = focusPath.indexOf(scope)
  // With the focus path `composer`, `chat`, these scopes score 50 and 49, and a scope outside the
  // path 0. A priority of 1 adds 100, so it outweighs this nesting.
  return priority * 100 + (position < 0 ? 0 : 50 - position)
}
