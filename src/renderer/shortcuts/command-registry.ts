import { Listeners } from '#shared/utils/listeners.ts'
import type {
  CommandExecutor,
  CommandHandler,
  CommandOutcome,
  ShortcutPresentation,
  ShortcutPresentationOptions,
} from './command-handler.ts'
import { formatKeyCombo, toAriaKeyShortcuts } from './key-combo.ts'
import type { KeybindingStore } from './keybinding-store.ts'

type Attempt = { status: 'accepted'; completion: Promise<void> } | { status: 'missing' | 'disabled' }

/** Who carries out which command now. Keys, buttons, menus and the palette all run commands through it. */
export class CommandRegistry implements CommandExecutor {
  readonly #keybindings: KeybindingStore
  readonly #handlers = new Map<string, CommandHandler>()
  readonly #listeners = new Listeners()

  constructor(keybindings: KeybindingStore) {
    this.#keybindings = keybindings
  }

  /** Answers the function that ends the registration. A command has one handler at a time: a second is refused. */
  register(commandId: string, handler: CommandHandler): () => void {
    if (this.#handlers.has(commandId)) {
      console.error(`[shortcuts] Command handler already registered: ${commandId}`)
      return () => {}
    }
    this.#handlers.set(commandId, handler)
    this.#listeners.call()
    return () => {
      if (this.#handlers.get(commandId) !== handler) return
      this.#handlers.delete(commandId)
      this.#listeners.call()
    }
  }

  /** Whether any part of the page carries the command out, be it enabled now or not. */
  hasHandler(commandId: string): boolean {
    return this.#handlers.has(commandId)
  }

  /** Tells of handlers that come and go. */
  subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  isEnabled(commandId: string, ...values: unknown[]): boolean {
    const handler = this.#handlers.get(commandId)
    if (!handler) return false
    try {
      return handler.enabled?.(...values) ?? true
    } catch (error) {
      console.error(`[shortcuts] Failed to evaluate command ${commandId}`, error)
      return false
    }
  }

  isOwnedByLayer(commandId: string, layerId: string): boolean {
    return this.#handlers.get(commandId)?.layerOwnerId === layerId
  }

  /** An accepted command runs when the current event is over, so that what it opens doesn't see the key. */
  tryExecute(commandId: string, ...values: unknown[]): Attempt {
    const handler = this.#handlers.get(commandId)
    if (!handler) return { status: 'missing' }
    if (!this.isEnabled(commandId, ...values)) return { status: 'disabled' }
    const completion = new Promise((resolve) => setTimeout(resolve)).then(async () => {
      await handler.execute(...values)
    })
    return { status: 'accepted', completion }
  }

  async execute(commandId: string, ...values: unknown[]): Promise<CommandOutcome> {
    const attempt = this.tryExecute(commandId, ...values)
    if (attempt.status !== 'accepted') return { status: attempt.status }
    try {
      await attempt.completion
      return { status: 'executed' }
    } catch (error) {
      console.error(`[shortcuts] Command failed: ${commandId}`, error)
      return { status: 'failed', error }
    }
  }

  /** How the command's keys are shown; nothing when it has none, or several bindings and none is named. */
  getShortcutPresentation(
    commandId: string,
    { bindingId, payload, includeUnavailable, mode }: ShortcutPresentationOptions = {},
  ): ShortcutPresentation | undefined {
    const keybindings = this.#keybindings
    const bindings = keybindings
      .getAllBindings()
      .filter(
        (binding) =>
          binding.commandId === commandId &&
          (bindingId === undefined || binding.id === bindingId) &&
          (payload === undefined || JSON.stringify(binding.payload) === JSON.stringify(payload)),
      )
    const [binding] = bindings
    if (bindings.length > 1 && bindingId === undefined && payload === undefined) {
      console.warn(`[shortcuts] Command ${commandId} has multiple bindings; specify bindingId or payload`)
    }
    if (!binding || bindings.length > 1) return undefined

    const availableInCurrentRuntime = keybindings.isAvailable(binding)
    const keys = keybindings.getEffectiveKeys(binding)
    if (keys.length === 0 || !(availableInCurrentRuntime || includeUnavailable)) return undefined
    const allLabels = keys.map((key) => formatKeyCombo(key, keybindings.os))
    return {
      bindingId: binding.id,
      label: mode === 'all' ? allLabels.join(' / ') : (allLabels[0] ?? ''),
      ariaKeyShortcuts: keys.map((key) => toAriaKeyShortcuts(key, keybindings.os)).join(' '),
      allLabels,
      availableInCurrentRuntime,
    }
  }
}
