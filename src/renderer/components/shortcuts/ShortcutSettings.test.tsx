/*
 * Plays through recording, conflict and restoring in the rendered settings, then checks conflict
 * detection on a bare store. Saved settings are collected as JSON strings, so their number shows
 * whether a step has written anything and the last one shows the resulting overrides. The steps of
 * the first test build on each other: the key taken in the first half causes the conflict in the
 * second.
 */
import { expect, it } from 'vitest'
import { KeybindingStore } from '#renderer/shortcuts/keybinding-store.ts'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import { ShortcutSettings } from './ShortcutSettings.tsx'
import { findShortcutConflict } from './shortcut-conflict.ts'

it('records new keys, asks before it takes them from another command, and saves both', async () => {
  const saved: string[] = []
  stubBridge({
    getAppSetting: async () => ({ success: true, value: null }),
    saveAppSetting: async (_key, value) => {
      saved.push(value)
      return { success: true }
    },
  })
  // The labels that the test looks for are English, so the language is set before rendering.
  localStorage.setItem('korvane-language', 'en')
  const page = await renderPage(
    <ShortcutProvider runtime="desktop" os="linux">
      <ShortcutSettings />
    </ShortcutProvider>,
  )
  expect(page.text()).toContain('30 items')
  // The search also covers the displayed form of the keys, here with Ctrl.
  await page.fill('Search commands, IDs, or shortcuts', 'ctrl+shift+k')
  expect(page.text()).toContain('1 items')

  await page.click('Edit')
  // A function key is accepted only alone, so Shift+F5 is refused.
  await page.press('F5', { shiftKey: true })
  expect(page.text()).toContain('must include a modifier')
  await page.press('3', { code: 'Digit3', ctrlKey: true, altKey: true })
  await page.click('Save')
  expect(page.text()).toContain('“Open Agent 3”')
  // Saving with a conflict only asks; nothing is written until the user confirms.
  expect(saved).toEqual([])
  await page.click('Replace Conflict')
  expect(JSON.parse(saved.at(-1) ?? '').overrides).toEqual([
    { bindingId: 'agent.openSlot.3', os: 'linux', keys: [] },
    { bindingId: 'skill.open', os: 'linux', keys: ['Mod+Alt+3'] },
  ])

  await page.fill('Search commands, IDs, or shortcuts', 'skill.open')
  await page.click('Edit')
  // Escape ends the new capture, and the keys saved before are still shown.
  await page.press('Escape')
  expect(page.text()).toContain('Ctrl+Alt+3')

  // Two commands with one key would both be dead.
  await page.fill('Search commands, IDs, or shortcuts', 'agent 3')
  await page.click('Default')
  expect(page.text()).toContain('“Open Skill Manager”')
  // Restoring a default that is now taken asks first as well, so the number of writes hasn't
  // changed.
  expect(saved).toHaveLength(1)
  await page.click('Replace Conflict')
  expect(JSON.parse(saved.at(-1) ?? '').overrides).toEqual([
    { bindingId: 'skill.open', os: 'linux', keys: [] },
    { bindingId: 'agent.openSlot.3', os: 'linux', keys: ['Mod+Alt+3'] },
  ])
  localStorage.clear()
})

// The same key counts as a collision for `task.open` but not for `agent.next`, which is itself the
// owner. An unknown binding yields no conflict.
it.each([
  ['task.open', 'Mod+F', 'chat.find'],
  // The two never apply together.
  ['file.find', 'Mod+F', undefined],
  ['task.open', 'Mod+Tab', 'agent.next'],
  ['agent.next', 'Ctrl+Tab', undefined],
  ['no.such.binding', 'Mod+F', undefined],
])('%s with %s collides with %s', (bindingId, keys, expected) => {
  const keybindings = new KeybindingStore('desktop', 'windows')
  expect(findShortcutConflict(keybindings, bindingId, [keys])?.bindingId).toBe(expected)
})
