/*
 * Checks that key strings, key presses and the labels made from them agree on each system. One
 * helper builds the presses, which then go through matching and recording. A recorded string is
 * formatted and matched against the very press it came from, so recorder, parser and matcher are
 * also tested as a round trip.
 */
import { describe, expect, it } from 'vitest'
import {
  formatKeyCombo,
  keyComboFromEvent,
  matchesKeyCombo,
  parseKeyCombo,
  toAriaKeyShortcuts,
} from './key-combo.ts'
import type { ShortcutOs } from './shortcut-context.ts'

/** A press as browsers report it: `press('ctrl+shift', 'K', 'KeyK')`. */
function press(modifiers: string, key: string, code: string): KeyboardEvent {
  const event = new KeyboardEvent('keydown', {
    key,
    code,
    ctrlKey: modifiers.includes('ctrl'),
    metaKey: modifiers.includes('meta'),
    altKey: modifiers.includes('alt'),
    shiftKey: modifiers.includes('shift'),
  })
  // Set on this one event, since the options above don't include AltGraph. It answers false for
  // other names, even for a held Ctrl, which is enough because `key-combo.ts` asks for AltGraph
  // alone.
  event.getModifierState = (name) => name === 'AltGraph' && modifiers.includes('graph')
  return event
}

it('reads key strings however they are written, and refuses those without exactly one key', () => {
  expect(parseKeyCombo('mod + shift+k')).toEqual(parseKeyCombo('Mod+Shift+K'))
  expect(parseKeyCombo('Cmd+Option+[')).toMatchObject({ meta: true, alt: true, key: 'BracketLeft' })
  // The empty string and `+` split into empty parts, `Mod+Shift` has no key and `Mod+K+L` has two.
  for (const invalid of ['', 'Mod+Shift', 'Mod+K+L', '+']) expect(parseKeyCombo(invalid)).toBeUndefined()
})

describe('matchesKeyCombo', () => {
  it.each<[string, ShortcutOs, KeyboardEvent, boolean]>([
    ['Mod+K', 'macos', press('meta', 'k', 'KeyK'), true],
    ['Mod+K', 'macos', press('ctrl', 'k', 'KeyK'), false],
    ['Mod+K', 'linux', press('ctrl', 'k', 'KeyK'), true],
    ['Mod+K', 'linux', press('ctrl shift', 'K', 'KeyK'), false],
    ['Mod+K', 'unknown', press('meta', 'k', 'KeyK'), true],
    ['Mod+K', 'unknown', press('meta ctrl', 'k', 'KeyK'), false],
    // Shift and Option change the character, not the key.
    ['Mod+Shift+]', 'macos', press('meta shift', '}', 'BracketRight'), true],
    ['Mod+Alt+1', 'macos', press('meta alt', '¡', 'Digit1'), true],
    ['Ctrl+Alt+E', 'windows', press('ctrl alt graph', '€', 'KeyE'), false],
    ['F2', 'linux', press('', 'F2', 'F2'), true],
  ])('%s on %s', (keys, os, event, expected) => {
    expect(matchesKeyCombo(event, keys, os)).toBe(expected)
  })
})

// Ctrl+Shift+Tab stands here twice: on macOS Ctrl isn't `Mod` and keeps its name, on Linux it is
// recorded as `Mod`.
it.each<[KeyboardEvent, ShortcutOs, string | undefined, string | undefined]>([
  [press('meta shift', 'K', 'KeyK'), 'macos', 'Mod+Shift+K', '⇧⌘K'],
  [press('ctrl shift', 'Tab', 'Tab'), 'macos', 'Ctrl+Shift+Tab', '⌃⇧Tab'],
  [press('ctrl shift', 'Tab', 'Tab'), 'linux', 'Mod+Shift+Tab', 'Ctrl+Shift+Tab'],
  [press('ctrl alt', '1', 'Digit1'), 'windows', 'Mod+Alt+1', 'Ctrl+Alt+1'],
  [press('ctrl', ',', 'Comma'), 'windows', 'Mod+,', 'Ctrl+,'],
  [press('shift', 'Shift', 'ShiftLeft'), 'linux', undefined, undefined],
  [press('graph', 'e', 'KeyE'), 'linux', undefined, undefined],
])('records a press (%#) and shows it as people of that system write it', (event, os, keys, label) => {
  const recorded = keyComboFromEvent(event, os)
  expect(recorded).toBe(keys)
  // A refused press has no string to format or match.
  if (recorded === undefined) return
  expect(formatKeyCombo(recorded, os)).toBe(label)
  expect(matchesKeyCombo(event, recorded, os)).toBe(true)
})

it('tells assistive technology the real keys', () => {
  // `Mod` isn't a name that the attribute knows, so it has to become Meta or Control.
  expect(toAriaKeyShortcuts('Mod+Shift+K', 'macos')).toBe('Meta+Shift+K')
  expect(toAriaKeyShortcuts('Mod+Alt+1', 'windows')).toBe('Control+Alt+1')
})
