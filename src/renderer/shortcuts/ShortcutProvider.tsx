/*
 * Creates one set of shortcut objects, hands it to the page by context and connects it to the
 * events of the window and document. Each keydown first updates the slot hints and then goes to
 * the resolver, which works with the same registry, bindings, context and layers that components
 * reach. The command palette is opened by a command registered here.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { isDesktopMode } from '#renderer/client/host.ts'
import { CommandPalette } from '#renderer/components/shortcuts/CommandPalette.tsx'
import { CommandRegistry } from './command-registry.ts'
import { detectShortcutOs, isAgentSlotHintChord } from './key-combo.ts'
import { KeybindingStore } from './keybinding-store.ts'
import type { ShortcutOs, ShortcutRuntime } from './shortcut-context.ts'
import { ShortcutContextStore } from './shortcut-context-store.ts'
import { ShortcutLayerStack } from './shortcut-layer.ts'
import { shortcutSettingsStorage } from './shortcut-overrides.ts'
import { ShortcutResolver } from './shortcut-resolver.ts'
import { type Shortcuts, ShortcutsContext } from './use-shortcuts.ts'

interface ShortcutProviderProps {
  children: ReactNode
  /** Both are found out unless given, and never change. */
  runtime?: ShortcutRuntime
  os?: ShortcutOs
}

/** Lies around the whole page and turns its keys into commands. */
export function ShortcutProvider({ children, runtime, os }: ShortcutProviderProps) {
  // Made in the initial state, so that later renders keep the same objects; a changed `runtime` or
  // `os` has no effect.
  const [shortcuts] = useState(() =>
    createShortcuts(runtime ?? (isDesktopMode() ? 'desktop' : 'web'), os ?? detectShortcutOs()),
  )
  const [isPaletteOpen, setIsPaletteOpen] = useState(false)
  useEffect(() => followKeys(shortcuts), [shortcuts])
  useEffect(
    () => shortcuts.commands.register('app.commandPalette.open', { execute: () => setIsPaletteOpen(true) }),
    [shortcuts],
  )
  return (
    <ShortcutsContext value={shortcuts}>
      {children}
      {isPaletteOpen && <CommandPalette onClose={() => setIsPaletteOpen(false)} />}
    </ShortcutsContext>
  )
}

function createShortcuts(runtime: ShortcutRuntime, os: ShortcutOs): Shortcuts {
  const storage = runtime === 'desktop' ? shortcutSettingsStorage : undefined
  const keybindings = new KeybindingStore(runtime, os, storage)
  // Not waited for: the page is drawn and keys are followed while the bindings may still be
  // loading.
  void keybindings.load()
  return {
    commands: new CommandRegistry(keybindings),
    context: new ShortcutContextStore(runtime, os),
    layers: new ShortcutLayerStack(),
    keybindings,
  }
}

function followKeys({ commands, context, layers, keybindings }: Shortcuts): () => void {
  const resolver = new ShortcutResolver(commands, keybindings, context, layers)
  // One signal removes all the listeners below when the effect ends.
  const end = new AbortController()
  const { signal } = end
  const showSlotHints = (event: KeyboardEvent) => {
    const { runtime, os } = keybindings
    context.update({ agentSlotHintsVisible: isAgentSlotHintChord(event, runtime, os) })
  }

  // The keys bubble up to here: a control that needs one has seen it before.
  window.addEventListener(
    'keydown',
    (event) => {
      showSlotHints(event)
      resolver.resolve(event)
    },
    { signal },
  )
  window.addEventListener('keyup', showSlotHints, { signal })
  // A key released while another window has the focus sends no `keyup` here, so the hints would
  // stay.
  window.addEventListener('blur', () => context.update({ agentSlotHintsVisible: false }), { signal })
  // `focusin` bubbles up to the document, which `focus` doesn't.
  document.addEventListener('focusin', (event) => context.updateFocus(event.target), { signal })
  document.addEventListener('compositionstart', () => context.update({ isComposing: true }), { signal })
  document.addEventListener('compositionend', () => context.update({ isComposing: false }), { signal })
  // What was focused before the listener existed sent it no event, so it is read once.
  context.updateFocus(document.activeElement)
  return () => end.abort()
}
