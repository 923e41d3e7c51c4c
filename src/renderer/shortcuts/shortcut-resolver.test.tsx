/*
 * Checks the resolver together with the real registry, stores and layer stack, on a small page in
 * the DOM. The setup builds them anew for each test, and `press` moves the focus, sends one key
 * and sums up the answer as a string. That string holds the binding's id or the status, and tells
 * whether the event was swallowed.
 */
import { afterEach, beforeEach, expect, it, type Mock, vi } from 'vitest'
import { CommandRegistry } from './command-registry.ts'
import { KeybindingStore } from './keybinding-store.ts'
import { ShortcutContextStore } from './shortcut-context-store.ts'
import { type ShortcutLayer, ShortcutLayerStack } from './shortcut-layer.ts'
import { ShortcutResolver } from './shortcut-resolver.ts'

let ran: Mock
let commands: CommandRegistry
let context: ShortcutContextStore
let layers: ShortcutLayerStack
let resolver: ShortcutResolver

beforeEach(() => {
  // The handlers close over this constant and not over `ran`: commands start late, so one left
  // over from an earlier test must not be counted in the next test's mock.
  const runs = vi.fn()
  ran = runs
  // The composer and the file preview lie inside the chat, so their focus paths hold two scopes;
  // `#elsewhere` lies outside all three.
  document.body.innerHTML = `
    <div data-shortcut-scope="chat">
      <textarea data-shortcut-scope="composer" data-shortcut-owner="composer"></textarea>
      <div data-shortcut-scope="filePreview"><button>preview</button></div>
      <button id="chat">chat</button>
    </div>
    <button id="elsewhere">elsewhere</button>`
  // The registry and the resolver must share one store, or they would judge different bindings.
  const keybindings = new KeybindingStore('desktop', 'linux')
  commands = new CommandRegistry(keybindings)
  context = new ShortcutContextStore('desktop', 'linux')
  layers = new ShortcutLayerStack()
  resolver = new ShortcutResolver(commands, keybindings, context, layers)
  for (const id of [
    'chat.find',
    'file.find',
    'chat.stop',
    'agent.create',
    'agent.renameCurrent',
    'mcp.open',
  ]) {
    commands.register(id, {
      execute: () => runs(id),
      ...(id === 'mcp.open' && { layerOwnerId: 'system-settings' }),
    })
  }
})

afterEach(() => {
  document.body.innerHTML = ''
})

function press(selector: string, keys: string, fields: KeyboardEventInit = {}) {
  const target = document.querySelector(selector) as HTMLElement
  context.updateFocus(target)
  // `Ctrl+F` gives the key `F` with the code `KeyF`; a longer name such as `F2` serves as both.
  const key = keys.split('+').at(-1) ?? ''
  const event = new KeyboardEvent('keydown', {
    key,
    code: key.length === 1 ? `Key${key}` : key,
    ctrlKey: keys.includes('Ctrl'),
    shiftKey: keys.includes('Shift'),
    bubbles: true,
    cancelable: true,
    ...fields,
  })
  event.getModifierState = () => false
  // Dispatching sets `event.target`, which the resolver reads to recognise a text field, so it has
  // to come before `resolve`.
  target.dispatchEvent(event)
  const resolution = resolver.resolve(event)
  const outcome = 'binding' in resolution ? resolution.binding.id : resolution.status
  return event.defaultPrevented ? `${outcome}, swallowed` : outcome
}

const modal: ShortcutLayer = { id: 'system-settings', type: 'modal', scope: 'modal', blocksLowerScopes: true }

// Ctrl+F is bound in several scopes and goes to the one around the focus; outside them it is
// swallowed although nothing runs. F2 runs from the chat's button but not from its text field.
it.each([
  ['textarea', 'Ctrl+F', 'chat.find, swallowed'],
  ['[data-shortcut-scope=filePreview] button', 'Ctrl+F', 'file.find, swallowed'],
  ['#elsewhere', 'Ctrl+F', 'blocked, swallowed'],
  ['textarea', 'Ctrl+N', 'agent.create, swallowed'],
  ['textarea', 'F2', 'blocked, swallowed'],
  ['#chat', 'F2', 'agent.renameCurrent, swallowed'],
  ['#chat', 'Ctrl+J', 'noMatch'],
  // Nothing runs that Escape could stop: it belongs to the page.
  ['#chat', 'Escape', 'blocked'],
])('with the focus in %s, %s gives: %s', (selector, keys, expected) => {
  expect(press(selector, keys)).toBe(expected)
})

it('Escape stops the answer, but not from a text field', () => {
  context.update({ isGenerating: true })
  expect(press('textarea', 'Escape')).toBe('blocked')
  expect(press('#chat', 'Escape')).toBe('chat.stop, swallowed')
})

it('the layer opened last gets Escape; a blocking one lets through only its own commands', () => {
  const dismiss = vi.fn()
  const close = layers.register({ ...modal, dismiss })
  // The second layer replaces the first under the same id, so `close` finds another object there
  // and must leave it. Escape then meets a layer without `dismiss`.
  layers.register(modal)
  close()
  expect(press('#chat', 'Escape')).toBe('blocked, swallowed')
  expect(dismiss).not.toHaveBeenCalled()
  expect(press('#chat', 'Ctrl+N')).toBe('blocked, swallowed')
  expect(press('#chat', 'Ctrl+Shift+M')).toBe('mcp.open, swallowed')

  // The menu gets Escape, but its mock `dismiss` doesn't unregister it. Ctrl+N stays blocked by
  // the dialog beneath, as the menu itself blocks nothing.
  layers.register({ ...modal, id: 'menu', type: 'contextMenu', blocksLowerScopes: false, dismiss })
  expect(press('#chat', 'Escape')).toBe('blocked, swallowed')
  expect(dismiss).toHaveBeenCalledOnce()
  expect(press('#chat', 'Ctrl+N')).toBe('blocked, swallowed')
})

it('a held key runs its command once; a key of an input method or of a recording runs nothing', async () => {
  expect(press('#chat', 'Ctrl+N')).toBe('agent.create, swallowed')
  expect(ran).not.toHaveBeenCalled()
  expect(press('#chat', 'Ctrl+N', { repeat: true })).toBe('blocked, swallowed')
  expect(press('#chat', 'Ctrl+N', { isComposing: true })).toBe('noMatch')
  context.update({ shortcutCaptureActive: true })
  expect(press('#chat', 'Ctrl+N')).toBe('noMatch')
  // Commands start after `resolve` has returned, hence the wait. Comparing the whole list of calls
  // also shows that the later presses added none.
  await vi.waitFor(() => expect(ran.mock.calls).toEqual([['agent.create']]))
})
