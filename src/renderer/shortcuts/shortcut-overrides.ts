/*
 * Loads and saves the user's changed keys as one JSON text in the app settings. On the way in, the
 * text is parsed and then filtered against the bindings that the commands declare; on the way out,
 * the overrides are written as they are given. A failed read or write rejects, while a missing or
 * malformed text gives an empty list of changes.
 */
import { ApiClient } from '#renderer/client/api-client.ts'
import { SHORTCUT_COMMANDS } from './shortcut-commands.ts'
import type { ShortcutOs } from './shortcut-context.ts'

/** The keys that the user has changed. */
export interface ShortcutOverrides {
  version: 1
  overrides: ShortcutOverride[]
}

export interface ShortcutOverride {
  bindingId: string
  os: Exclude<ShortcutOs, 'unknown'>
  /** None when the binding has no keys there. */
  keys: string[]
}

export interface ShortcutStorage {
  load(): Promise<ShortcutOverrides>
  save(overrides: ShortcutOverrides): Promise<void>
}

const SHORTCUT_SETTINGS_KEY = 'korvane.keyboard-shortcuts.v1'
/**
 * Typed as `unknown` so that `includes` accepts the unchecked `os` of a stored entry.
 */
const SYSTEMS: readonly unknown[] = ['macos', 'windows', 'linux']

export const shortcutSettingsStorage: ShortcutStorage = {
  async load() {
    const { success, value } = await ApiClient.getAppSetting(SHORTCUT_SETTINGS_KEY)
    // Rejecting keeps a failed read apart from a setting that holds no changes.
    if (!success) throw new Error('The setting can’t be read.')
    return sanitizeShortcutOverrides(parse(value))
  },

  async save(overrides) {
    const answer = await ApiClient.saveAppSetting(SHORTCUT_SETTINGS_KEY, JSON.stringify(overrides))
    if (!answer.success) throw new Error(answer.error || 'Failed to save shortcut settings')
  },
}

function parse(text: string | null): unknown {
  try {
    // A null or empty text is parsed as `null`, which ends as no overrides and without a warning.
    return JSON.parse(text || 'null')
  } catch (error) {
    console.warn('[shortcuts] Failed to load shortcut settings', error)
    return null
  }
}

/** Keeps what can be used, so that one damaged entry costs no other. */
export function sanitizeShortcutOverrides(stored: unknown): ShortcutOverrides {
  const { version, overrides } = (stored ?? {}) as { version?: unknown; overrides?: unknown }
  if (version !== 1 || !Array.isArray(overrides)) return { version: 1, overrides: [] }
  const known = new Set(SHORTCUT_COMMANDS.flatMap(({ keybindings = [] }) => keybindings.map(({ id }) => id)))
  const isUsable = (entry: Partial<ShortcutOverride> | null): entry is ShortcutOverride =>
    known.has(entry?.bindingId ?? '') &&
    SYSTEMS.includes(entry?.os) &&
    Array.isArray(entry?.keys) &&
    entry.keys.every((key) => typeof key === 'string')
  return {
    version: 1,
    overrides: overrides
      .filter(isUsable)
      .map(({ bindingId, os, keys }) => ({ bindingId, os, keys: normalizeKeyList(keys) })),
  }
}

export function normalizeKeyList(keys: string[]): string[] {
  // Trimming comes before the set, so `[' F2', 'F2', ' ']` gives `['F2']`. An empty list stays
  // empty and still counts as an override.
  return [...new Set(keys.map((key) => key.trim()).filter(Boolean))]
}
