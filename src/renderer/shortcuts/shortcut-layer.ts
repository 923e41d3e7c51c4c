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

/** What is open above the page, in the order of opening. */
export class ShortcutLayerStack {
  readonly #layers = new Map<string, ShortcutLayer>()

  /** Answers the function that takes the layer away, unless another one has taken its place. */
  register(layer: ShortcutLayer): () => void {
    this.#layers.delete(layer.id)
    this.#layers.set(layer.id, layer)
    return () => {
      if (this.#layers.get(layer.id) === layer) this.#layers.delete(layer.id)
    }
  }

  getTop(): ShortcutLayer | undefined {
    return [...this.#layers.values()].at(-1)
  }

  /** A menu above a dialog doesn't open what the dialog blocks. */
  getBlocking(): ShortcutLayer | undefined {
    return [...this.#layers.values()].findLast(({ blocksLowerScopes }) => blocksLowerScopes)
  }
}
