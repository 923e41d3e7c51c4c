/*
 * Runs the keybinding store against a storage in memory whose calls can be made to fail. The tests
 * follow changes through the store's queue to the saved value and read the keys in force
 * afterwards. Others cover how damaged settings are read and how `CommandRegistry` presents the
 * keys that it gets from a store.
 */
import { expect, it, vi } from 'vitest'
import { CommandRegistry } from './command-registry.ts'
import { KeybindingStore } from './keybinding-store.ts'
import {
  type ShortcutOverrides,
  type ShortcutStorage,
  sanitizeShortcutOverrides,
} from './shortcut-overrides.ts'

function createStorage(overrides: ShortcutOverrides['overrides'] = []) {
  // Kept in an object so that a test sees what `save` put there later, not the value at creation.
  const stored = { current: { version: 1, overrides } as ShortcutOverrides }
  return {
    stored,
    load: vi.fn<ShortcutStorage['load']>(async () => stored.current),
    save: vi.fn<ShortcutStorage['save']>(async (overrides) => {
      // Delays the write by a step, so that changes which didn't wait for each other would
      // overlap.
      await Promise.resolve()
      stored.current = overrides
    }),
  }
}

const keysOf = (store: KeybindingStore, id: string) => store.getEffectiveKeys(store.getBinding(id)!)

it('changes begun at the same time are all kept, each in force once it is saved', async () => {
  const storage = createStorage([{ bindingId: 'agent.next', os: 'macos', keys: ['F5'] }])
  const store = new KeybindingStore('desktop', 'linux', storage)
  await Promise.all([
    store.load(),
    store.setOverride('skill.open', ['F6', ' F6 ', '']),
    store.replaceConflict('task.open', ['Mod+Shift+R', 'Mod+N'], 'agent.create', 'Mod+N'),
    store.setOverride('agent.import', []),
  ])
  // The macOS entry stays although the store runs as Linux. `F6` is trimmed, and its repeat and
  // the empty key drop out. `agent.create` loses its one key and keeps an empty list; without an
  // entry it would get its default `Mod+N` back.
  expect(storage.stored.current.overrides.map(({ bindingId, keys }) => [bindingId, keys])).toEqual([
    ['agent.next', ['F5']],
    ['skill.open', ['F6']],
    ['agent.create', []],
    ['task.open', ['Mod+Shift+R', 'Mod+N']],
    ['agent.import', []],
  ])

  await store.resetOverride('skill.open')
  expect(keysOf(store, 'skill.open')).toEqual(['Mod+Shift+K'])
  // The save fails before the store adopts the new value, so the old keys stay in force, and the
  // queue still takes the next change.
  storage.save.mockRejectedValueOnce(new Error('full'))
  await expect(store.resetAll()).rejects.toThrow('full')
  expect(keysOf(store, 'agent.create')).toEqual([])
  await store.resetAll()
  expect(storage.stored.current.overrides).toEqual([])
})

it('never saves over keys that it failed to read', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const storage = createStorage([{ bindingId: 'skill.open', os: 'linux', keys: ['F6'] }])
  const store = new KeybindingStore('desktop', 'linux', storage)
  // One failure is for `load`, the other for the read that the first change repeats. The second
  // change then reads successfully and adds `task.open` to the stored `skill.open`.
  storage.load.mockRejectedValueOnce(new Error('busy')).mockRejectedValueOnce(new Error('busy'))
  await store.load()
  expect(keysOf(store, 'skill.open')).toEqual(['Mod+Shift+K'])
  await expect(store.setOverride('task.open', ['F7'])).rejects.toThrow('busy')
  await store.setOverride('task.open', ['F7'])
  expect(storage.stored.current.overrides.map(({ bindingId }) => bindingId)).toEqual([
    'skill.open',
    'task.open',
  ])
})

it('keys are read-only without a storage and on a system that it doesn’t know', async () => {
  // The first store has no storage; the second has one but an unknown system.
  for (const store of [
    new KeybindingStore('web', 'linux'),
    new KeybindingStore('desktop', 'unknown', createStorage()),
  ]) {
    await expect(store.setOverride('skill.open', ['F6'])).rejects.toThrow('read-only')
  }
})

it.each([
  null,
  { version: 2, overrides: [] },
  { version: 1, overrides: [null, { bindingId: 'no.such', os: 'linux', keys: [] }] },
])('reads a damaged setting (%#) as no changes', (stored) => {
  expect(sanitizeShortcutOverrides(stored)).toEqual({ version: 1, overrides: [] })
})

it('shows a command’s keys only when one binding is meant', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const commands = new CommandRegistry(new KeybindingStore('desktop', 'linux'))
  // This command has four bindings, so without a payload no single one is meant.
  expect(commands.getShortcutPresentation('app.settings.open')).toBeUndefined()
  expect(warn).toHaveBeenCalledOnce()
  expect(commands.getShortcutPresentation('app.settings.open', { payload: { tab: 'model' } })).toMatchObject({
    label: 'Ctrl+Alt+L',
    ariaKeyShortcuts: 'Control+Alt+L',
  })
  // On Linux this one binding has two keys, and `all` joins their labels.
  expect(commands.getShortcutPresentation('agent.next', { mode: 'all' })?.label).toBe(
    'Ctrl+Tab / Ctrl+PageDown',
  )
  expect(commands.getShortcutPresentation('agent.import')).toBeUndefined()
})
