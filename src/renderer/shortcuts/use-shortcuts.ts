import { createContext, useContext, useEffect, useSyncExternalStore } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'
import type {
  CommandExecutor,
  CommandHandler,
  ShortcutPresentation,
  ShortcutPresentationOptions,
} from './command-handler.ts'
import type { CommandRegistry } from './command-registry.ts'
import type { KeybindingStore } from './keybinding-store.ts'
import type { ShortcutContext, ShortcutContextValues } from './shortcut-context.ts'
import type { ShortcutContextStore } from './shortcut-context-store.ts'
import type { ShortcutLayer, ShortcutLayerStack } from './shortcut-layer.ts'

export interface Shortcuts {
  commands: CommandRegistry
  context: ShortcutContextStore
  layers: ShortcutLayerStack
  keybindings: KeybindingStore
}

export const ShortcutsContext = createContext<Shortcuts | undefined>(undefined)

/** The id of the layer that owns the command handlers registered beneath it: they work while it is open. */
export const ShortcutLayerOwner = createContext<string | undefined>(undefined)

export function useShortcuts(): Shortcuts {
  const shortcuts = useContext(ShortcutsContext)
  if (!shortcuts) throw new Error('Shortcut hooks must be used inside ShortcutProvider')
  return shortcuts
}

/** Carries out a command while the component is shown; without a handler it leaves the command alone. */
export function useCommandHandler<Values extends unknown[]>(
  commandId: string,
  handler: CommandHandler<Values> | undefined,
): void {
  const { commands } = useShortcuts()
  const enclosingLayer = useContext(ShortcutLayerOwner)
  const layerOwnerId = handler?.layerOwnerId ?? enclosingLayer
  const latest = useLatest(handler as CommandHandler)
  const isHandled = handler !== undefined
  useEffect(() => {
    if (!isHandled) return
    return commands.register(commandId, {
      execute: (...values) => latest.current.execute(...values),
      enabled: (...values) => latest.current.enabled?.(...values) ?? true,
      layerOwnerId,
    })
  }, [commands, commandId, isHandled, layerOwnerId, latest])
}

/** False for a command of a part that isn't there: its button would do nothing. */
export function useHasCommandHandler(commandId: string): boolean {
  const { commands } = useShortcuts()
  return useSyncExternalStore(commands.subscribe, () => commands.hasHandler(commandId))
}

/** For buttons and menus that run a command. */
export function useCommandExecutor(): CommandExecutor {
  return useShortcuts().commands
}

/** How a command's keys are shown now, if it has any. */
export function useShortcutLabel(
  commandId: string,
  options?: ShortcutPresentationOptions,
): ShortcutPresentation | undefined {
  const { commands, keybindings } = useShortcuts()
  useSyncExternalStore(keybindings.subscribe, keybindings.getSnapshot)
  return commands.getShortcutPresentation(commandId, options)
}

/** Keeps a layer open while `active`: Escape closes it before anything below. */
export function useShortcutLayer(active: boolean, layer: ShortcutLayer): void {
  const { layers } = useShortcuts()
  const { id, type, scope, blocksLowerScopes } = layer
  const latest = useLatest(layer)
  useEffect(() => {
    if (!active) return
    return layers.register({
      id,
      type,
      scope,
      blocksLowerScopes,
      dismiss: () => latest.current.dismiss?.(),
    })
  }, [layers, active, id, type, scope, blocksLowerScopes, latest])
}

/** Tells the shortcuts what the component knows; `restored` holds when it goes away. */
export function useShortcutContext(values: ShortcutContextValues, restored?: ShortcutContextValues): void {
  const { context } = useShortcuts()
  const signature = JSON.stringify(Object.entries(values).sort())
  const latest = useLatest(values)
  const latestRestored = useLatest(restored)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new values are told when their content differs.
  useEffect(() => context.update(latest.current), [context, signature, latest])
  useEffect(() => () => context.update(latestRestored.current ?? {}), [context, latestRestored])
}

export function useShortcutContextValue<Key extends keyof ShortcutContext>(key: Key): ShortcutContext[Key] {
  const { context } = useShortcuts()
  return useSyncExternalStore(context.subscribe, () => context.getSnapshot()[key])
}
