import { Listeners } from '#shared/utils/listeners.ts'
import type { ShortcutBinding } from './shortcut-command.ts'
import { SHORTCUT_COMMANDS } from './shortcut-commands.ts'
import type { ShortcutOs, ShortcutRuntime } from './shortcut-context.ts'
import { normalizeKeyList, type ShortcutOverrides, type ShortcutStorage } from './shortcut-overrides.ts'

export interface CommandBinding extends ShortcutBinding {
  commandId: string
}

type Change = { bindingId: string; keys?: string[] }[] | 'reset'

const ALL_BINDINGS: readonly CommandBinding[] = SHORTCUT_COMMANDS.flatMap(({ id, keybindings = [] }) =>
  keybindings.map((binding) => ({ ...binding, commandId: id })),
)

/** Every binding with the keys in force: the user's own, else the table's. */
export class KeybindingStore {
  readonly runtime: ShortcutRuntime
  readonly os: ShortcutOs
  readonly #storage: ShortcutStorage | undefined
  readonly #listeners = new Listeners()
  #overrides: ShortcutOverrides = { version: 1, overrides: [] }
  #revision = 0
  #isLoaded = false
  /** Changes wait for each other, so that none leaves out an earlier one. */
  #lastChange: Promise<unknown> = Promise.resolve()

  /** Without a storage the keys can only be read. */
  constructor(runtime: ShortcutRuntime, os: ShortcutOs, storage?: ShortcutStorage) {
    this.runtime = runtime
    this.os = os
    this.#storage = storage
  }

  /** A failure leaves the table's keys in force; the next change then reads again first. */
  async load(): Promise<void> {
    const loading = this.#read()
    this.#lastChange = loading.catch(() => {})
    await loading.catch((error) => console.warn('[shortcuts] Failed to load shortcut settings', error))
  }

  async #read(): Promise<void> {
    if (this.#storage) this.#adopt(await this.#storage.load())
    this.#isLoaded = true
  }

  getAllBindings(): readonly CommandBinding[] {
    return ALL_BINDINGS
  }

  getBinding(bindingId: string): CommandBinding | undefined {
    return ALL_BINDINGS.find(({ id }) => id === bindingId)
  }

  getEffectiveKeys(binding: ShortcutBinding): string[] {
    const override = this.#overrides.overrides.find(
      (entry) => entry.bindingId === binding.id && entry.os === this.os,
    )
    return override?.keys ?? this.getDefaultKeys(binding)
  }

  /** Those of the table. */
  getDefaultKeys({ defaultKeys = [], osKeyOverrides = {} }: ShortcutBinding): string[] {
    return (this.os !== 'unknown' && osKeyOverrides[this.os]) || defaultKeys
  }

  isAvailable(binding: ShortcutBinding): boolean {
    return binding.availability === 'all' || binding.availability === this.runtime
  }

  /** The user can change keys here. */
  get isEditable(): boolean {
    return this.#storage !== undefined && this.os !== 'unknown'
  }

  /** Each change is in force once it is saved. A failure leaves everything as it was. */
  async setOverride(bindingId: string, keys: string[]): Promise<void> {
    this.#assertEditable()
    if (!this.getBinding(bindingId)?.configurable)
      throw new Error(`Shortcut is not configurable: ${bindingId}`)
    await this.#change(() => [{ bindingId, keys }])
  }

  async resetOverride(bindingId: string): Promise<void> {
    this.#assertEditable()
    await this.#change(() => [{ bindingId }])
  }

  /** Gives the binding its keys and takes one key from another binding. */
  async replaceConflict(
    bindingId: string,
    keys: string[],
    conflictingBindingId: string,
    conflictingKey: string,
  ): Promise<void> {
    this.#assertEditable()
    const conflicting = this.getBinding(conflictingBindingId)
    if (!conflicting) throw new Error(`Unknown conflicting shortcut: ${conflictingBindingId}`)
    await this.#change(() => {
      const remaining = this.getEffectiveKeys(conflicting).filter((key) => key !== conflictingKey)
      return [
        { bindingId: conflictingBindingId, keys: remaining },
        { bindingId, keys },
      ]
    })
  }

  /** Those of every system. */
  async resetAll(): Promise<void> {
    if (!this.#storage) this.#refuse()
    await this.#change(() => 'reset')
  }

  readonly getSnapshot = (): number => this.#revision

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  #assertEditable(): void {
    if (!this.isEditable) this.#refuse()
  }

  #refuse(): never {
    throw new Error('Shortcut settings are read-only in this runtime')
  }

  #change(describe: () => Change): Promise<void> {
    const change = this.#lastChange.then(async () => {
      // Saving over what couldn't be read would lose it.
      if (!this.#isLoaded) await this.#read()
      const next = this.#apply(describe())
      await this.#storage?.save(next)
      this.#adopt(next)
    })
    this.#lastChange = change.catch(() => {})
    return change
  }

  #apply(change: Change): ShortcutOverrides {
    const { os } = this
    if (change === 'reset' || os === 'unknown') return { version: 1, overrides: [] }
    const changed = change.map(({ bindingId }) => bindingId)
    return {
      version: 1,
      overrides: [
        ...this.#overrides.overrides.filter((entry) => entry.os !== os || !changed.includes(entry.bindingId)),
        ...change.flatMap(({ bindingId, keys }) =>
          keys ? [{ bindingId, os, keys: normalizeKeyList(keys) }] : [],
        ),
      ],
    }
  }

  #adopt(overrides: ShortcutOverrides): void {
    this.#overrides = overrides
    this.#revision += 1
    this.#listeners.call()
  }
}
