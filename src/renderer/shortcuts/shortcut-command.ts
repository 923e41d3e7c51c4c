import type { ShortcutContext, ShortcutOs, ShortcutScopeName } from './shortcut-context.ts'

/** An action that one part of the page runs in another, by key, button, menu or palette. */
export interface ShortcutCommand {
  /** Dotted and unique, like `agent.next`. */
  id: string
  /** The Chinese title, for a command that the dictionary lacks. */
  title: string
  category: 'app' | 'settings' | 'agent' | 'navigation' | 'chat' | 'file' | 'panel'
  /** Listed in the command palette. */
  discoverable: boolean
  keybindings?: ShortcutBinding[]
  /** A held key runs the command again and again. */
  repeatable?: boolean
}

export interface ShortcutBinding {
  /** Unique among all bindings. A command's first binding has the command's id. */
  id: string
  /** Key strings like `Mod+Shift+K`. */
  defaultKeys?: string[]
  /** Take the place of `defaultKeys` on one system. */
  osKeyOverrides?: Partial<Record<Exclude<ShortcutOs, 'unknown'>, string[]>>
  availability: 'desktop' | 'all'
  scope: ShortcutScopeName
  /** The user may change its keys. */
  configurable: boolean
  /** It also works while the user types in a field. */
  allowInEditable: boolean
  when?: ShortcutConditions
  /** Given to the command's handler. */
  payload?: ShortcutPayload
  /** 0 unless given; the highest wins. */
  priority?: number
  /** When a key that matched but ran nothing is swallowed: always, unless it says `onExecute`. */
  consume?: 'onMatch' | 'onExecute'
}

export type ShortcutPayload = Readonly<Record<string, string | number>>

export type ShortcutCondition = {
  [Key in keyof ShortcutContext]: { key: Key; value: ShortcutContext[Key] }
}[keyof ShortcutContext]

export interface ShortcutConditions {
  all?: ShortcutCondition[]
  any?: ShortcutCondition[]
  none?: ShortcutCondition[]
}
