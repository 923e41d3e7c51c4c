/*
 * Turns key strings and keyboard events into the same key names, so that they can be compared,
 * recorded and shown. Text goes through `parseKeyCombo` and events through `eventKeyCode`; both
 * end in names such as `KeyK` or `Tab`. `Mod` stays in the string and gets its meaning where the
 * system is given, so one string serves several systems. What `keyComboFromEvent` writes must
 * parse back to the press it came from, so a change to the naming on one side needs the same on
 * the other.
 */
import { getHostPlatform } from '#renderer/client/host.ts'
import type { ShortcutOs, ShortcutRuntime } from './shortcut-context.ts'

/** What a key string like `Mod+Shift+K` means. */
export interface KeyCombo {
  alt: boolean
  ctrl: boolean
  meta: boolean
  /** The system's own modifier: Command on macOS, Ctrl elsewhere. */
  mod: boolean
  shift: boolean
  /** As `eventKeyCode` names it. */
  key: string
}

type Modifier = Exclude<keyof KeyCombo, 'key'>

/**
 * Looked up in lower case, so a word added here must be lower case too.
 */
const MODIFIER_WORDS: Record<string, Modifier> = {
  alt: 'alt',
  option: 'alt',
  ctrl: 'ctrl',
  control: 'ctrl',
  meta: 'meta',
  cmd: 'meta',
  command: 'meta',
  mod: 'mod',
  shift: 'shift',
}

/** These are known by what they do; every other key by its place on the keyboard. */
const NAMED_KEYS = [
  'Escape',
  'Enter',
  'Tab',
  'Backspace',
  'Delete',
  'PageUp',
  'PageDown',
  'Home',
  'End',
  'ArrowUp',
  'ArrowDown',
  'ArrowLeft',
  'ArrowRight',
  'Space',
]

/**
 * Read in both directions: `normalizeKeyToken` goes from character to code, `keyCodeLabel` from
 * code to character.
 */
const PUNCTUATION: Record<string, string> = {
  ' ': 'Space',
  ',': 'Comma',
  '.': 'Period',
  '/': 'Slash',
  '[': 'BracketLeft',
  ']': 'BracketRight',
}

const FUNCTION_KEY = /^F([1-9]|1[0-2])$/
const MODIFIER_KEY = /^(Control|Meta|Alt|Shift)(Left|Right)$/

export function parseKeyCombo(text: string): KeyCombo | undefined {
  const combo: KeyCombo = { alt: false, ctrl: false, meta: false, mod: false, shift: false, key: '' }
  for (const part of text.split('+').map((part) => part.trim())) {
    // Empty parts are skipped, so a plus sign can't be the key: `Mod++` has no key and gives
    // undefined.
    if (!part) continue
    const modifier = MODIFIER_WORDS[part.toLowerCase()]
    if (modifier) combo[modifier] = true
    else if (combo.key) return undefined
    else combo.key = normalizeKeyToken(part)
  }
  return combo.key ? combo : undefined
}

/**
 * Gives written keys the names that events have: `k` becomes `KeyK`, `pageup` becomes `PageUp` and
 * `f5` becomes `F5`. A token that fits no rule passes unchanged, so a code such as `Minus` can be
 * written directly.
 */
export function normalizeKeyToken(token: string): string {
  if (/^[a-z]$/i.test(token)) return `Key${token.toUpperCase()}`
  if (/^\d$/.test(token)) return `Digit${token}`
  const upperCase = token.toUpperCase()
  return (
    PUNCTUATION[token] ??
    NAMED_KEYS.find((name) => name.toUpperCase() === upperCase) ??
    (FUNCTION_KEY.test(upperCase) ? upperCase : token)
  )
}

export function eventKeyCode(event: KeyboardEvent): string {
  const key = event.key === ' ' ? 'Space' : event.key
  if (NAMED_KEYS.includes(key) || FUNCTION_KEY.test(key)) return key
  // The code names the place, so `}` typed with Shift is still `BracketRight`. An event with an
  // empty code falls back to its character.
  return event.code || normalizeKeyToken(event.key)
}

export function matchesKeyCombo(event: KeyboardEvent, keys: string, os: ShortcutOs): boolean {
  const combo = parseKeyCombo(keys)
  // Windows reports AltGr as Ctrl and Alt together. Without this check, typing `€` with AltGr and
  // E would run `Ctrl+Alt+E`.
  if (!combo || event.getModifierState('AltGraph')) return false
  const { meta, ctrl } = resolveModifier(combo, os)
  // On an unknown system `Mod` is Command or Ctrl: the two flags must differ, so holding both or
  // neither fails.
  const holdsModifier =
    combo.mod && os === 'unknown'
      ? event.metaKey !== event.ctrlKey
      : event.metaKey === meta && event.ctrlKey === ctrl
  return (
    holdsModifier &&
    event.altKey === combo.alt &&
    event.shiftKey === combo.shift &&
    eventKeyCode(event) === combo.key
  )
}

/** The same combination with `mod` read as the key that it is on the system. */
export function resolveModifier(combo: KeyCombo, os: ShortcutOs): KeyCombo {
  if (!combo.mod || os === 'unknown') return combo
  // The computed name comes last to override the copied value: `Mod+K` on Linux has `ctrl` false
  // from the copy, then true.
  return { ...combo, mod: false, [os === 'macos' ? 'meta' : 'ctrl']: true }
}

/** The key string of a combination that was pressed, or nothing for a modifier alone. */
export function keyComboFromEvent(event: KeyboardEvent, os: ShortcutOs): string | undefined {
  const code = eventKeyCode(event)
  if (!code || MODIFIER_KEY.test(code) || event.getModifierState('AltGraph')) return undefined
  const isMac = os === 'macos'
  // The system's own modifier is written as `Mod` and the other by its name, so that the string
  // also works on another system.
  return [
    (isMac ? event.metaKey : event.ctrlKey) && 'Mod',
    isMac && event.ctrlKey && 'Ctrl',
    !isMac && event.metaKey && 'Meta',
    event.altKey && 'Alt',
    event.shiftKey && 'Shift',
    keyCodeLabel(code),
  ]
    .filter(Boolean)
    .join('+')
}

export function keyCodeLabel(code: string): string {
  const character = /^(?:Key([A-Z])|Digit(\d))$/.exec(code)
  if (character) return character[1] ?? character[2] ?? code
  const [punctuation] = Object.entries(PUNCTUATION).find(([, name]) => name === code) ?? []
  // Space keeps its name, because `parseKeyCombo` would trim a blank away. A code without a
  // character in the table is its own label, so `Minus` still parses back to `Minus`.
  return punctuation && punctuation !== ' ' ? punctuation : code
}

/** How people write the combination on their system. */
export function formatKeyCombo(keys: string, os: ShortcutOs): string {
  const combo = parseKeyCombo(keys)
  if (!combo) return keys
  const label = keyCodeLabel(combo.key)
  if (os === 'macos') {
    return [
      combo.ctrl && '⌃',
      combo.alt && '⌥',
      combo.shift && '⇧',
      combo.mod && '⌘',
      combo.meta && '⌘',
      label,
    ]
      .filter(Boolean)
      .join('')
  }
  return [
    combo.mod && 'Ctrl',
    combo.meta && 'Meta',
    combo.ctrl && 'Ctrl',
    combo.alt && 'Alt',
    combo.shift && 'Shift',
    label,
  ]
    .filter(Boolean)
    .join('+')
}

/** For the attribute `aria-keyshortcuts`. */
export function toAriaKeyShortcuts(keys: string, os: ShortcutOs): string {
  const combo = parseKeyCombo(keys)
  if (!combo) return ''
  return [
    combo.mod && (os === 'macos' ? 'Meta' : 'Control'),
    combo.meta && 'Meta',
    combo.ctrl && 'Control',
    combo.alt && 'Alt',
    combo.shift && 'Shift',
    keyCodeLabel(combo.key),
  ]
    .filter(Boolean)
    .join('+')
}

export function detectShortcutOs(): ShortcutOs {
  const platform = getHostPlatform().toLowerCase()
  // Must come before the test for `win`, which `darwin` contains too.
  if (/darwin|mac/.test(platform)) return 'macos'
  if (platform.includes('win')) return 'windows'
  return platform.includes('linux') ? 'linux' : 'unknown'
}

/** While these keys are held, the sidebar numbers its first agents. */
export function isAgentSlotHintChord(
  event: KeyboardEvent,
  runtime: ShortcutRuntime,
  os: ShortcutOs,
): boolean {
  // Shift and the pressed key don't count here: the chord is the modifier part of `Mod+Alt+1`,
  // which opens the first agent.
  if (runtime !== 'desktop' || os === 'unknown' || event.getModifierState('AltGraph')) return false
  return event.altKey && (os === 'macos' ? event.metaKey : event.ctrlKey)
}
