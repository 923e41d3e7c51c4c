import type { ShortcutCommand } from '#renderer/shortcuts/shortcut-command.ts'
import { getCommandTitle } from '#renderer/shortcuts/shortcut-commands.ts'
import { useCommandExecutor, useShortcutLabel } from '#renderer/shortcuts/use-shortcuts.ts'
import { useLanguage } from '#renderer/text/use-language.ts'

interface CommandPaletteItemProps {
  id: string
  command: ShortcutCommand
  selected: boolean
  onSelect: () => void
  onRun: () => void
}

export function CommandPaletteItem({ id, command, selected, onSelect, onRun }: CommandPaletteItemProps) {
  // The palette runs commands without a payload, which means the first binding's.
  const keys = useShortcutLabel(command.id, { bindingId: command.id })
  return (
    <button
      type="button"
      role="option"
      id={id}
      className="row"
      tabIndex={-1}
      aria-selected={selected}
      disabled={!useCommandExecutor().isEnabled(command.id)}
      onMouseMove={({ movementX, movementY }) => {
        // Rows also move beneath a pointer that rests.
        if (movementX || movementY) onSelect()
      }}
      // The focus stays in the search field.
      onMouseDown={(event) => event.preventDefault()}
      onClick={onRun}
    >
      <span className="grow truncate">{getCommandTitle(command, useLanguage())}</span>
      {keys && <kbd>{keys.label}</kbd>}
    </button>
  )
}
