/*
 * Checks whole lookups against the real page texts, including a key that has none.
 */
import { describe, expect, it } from 'vitest'
import { translateFor } from './translate.ts'

describe('translateFor', () => {
  // The first row holds `$&` and `{name}` inside the value, so it fails if replacement patterns
  // are expanded or inserted text is filled again. The third shows that a placeholder without its
  // parameter stays visible.
  it.each([
    ['skill.confirm_uninstall', 'en', { name: "$& isn't {name}" }, "Uninstall $& isn't {name}?"],
    ['shortcut.settings.conflict', 'zh', { command: '搜索', shortcut: 'F5' }, '“搜索”'],
    ['task.max_runs', 'en', { other: 1 }, 'Max {count} runs'],
    ['no.such.key', 'en', {}, 'no.such.key'],
  ] as const)('%s in %s', (key, language, parameters, expected) => {
    expect(translateFor(key, language, parameters)).toContain(expected)
  })
})
