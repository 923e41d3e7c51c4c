/** `Values` is what the command is run with: the payload of its binding, or nothing. */
export interface CommandHandler<Values extends unknown[] = unknown[]> {
  execute: (...values: Values) => unknown
  /** Enabled unless it says otherwise. */
  enabled?: (...values: Values) => boolean
  /** The layer beneath which the command still works. */
  layerOwnerId?: string
}

export type CommandOutcome =
  | { status: 'executed' }
  | { status: 'failed'; error: unknown }
  /** No part of the page handles the command now. */
  | { status: 'missing' }
  | { status: 'disabled' }

/** What `useCommandExecutor` answers. */
export interface CommandExecutor {
  execute(commandId: string, ...values: unknown[]): Promise<CommandOutcome>
  isEnabled(commandId: string, ...values: unknown[]): boolean
}

/** How a command's keys are shown: what `useShortcutLabel` answers when it has any. */
export interface ShortcutPresentation {
  bindingId: string
  label: string
  /** For the attribute `aria-keyshortcuts`. */
  ariaKeyShortcuts: string
  allLabels: string[]
  availableInCurrentRuntime: boolean
}

/** Picks one of several bindings. */
export interface ShortcutPresentationOptions {
  bindingId?: string
  payload?: unknown
  includeUnavailable?: boolean
  /** Show the first combination, or all of them. */
  mode?: 'first' | 'all'
}
