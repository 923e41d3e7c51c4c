/*
 * Shows a modal list of commands that narrows as the user types and is operated from the search
 * field. The query yields `found`, and `selected` is an index into it, so the two have to be kept
 * in step. Arrow keys or the pointer move the selection; Enter or a click goes through `run`,
 * which closes the palette and executes the command. Focus stays in the input, and the selected
 * row is announced through its element id.
 */
import { Search } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useState } from 'react'
import { createPortal } from 'react-dom'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { CloseButton } from '#renderer/components/ui/CloseButton.tsx'
import { useFocusTrap } from '#renderer/components/ui/use-focus-trap.ts'
import type { ShortcutCommand } from '#renderer/shortcuts/shortcut-command.ts'
import { getCommandTitle, SHORTCUT_COMMANDS } from '#renderer/shortcuts/shortcut-commands.ts'
import type { ShortcutRuntime } from '#renderer/shortcuts/shortcut-context.ts'
import {
  useCommandExecutor,
  useShortcutContext,
  useShortcutContextValue,
  useShortcutLayer,
} from '#renderer/shortcuts/use-shortcuts.ts'
import { translate } from '#renderer/text/translate.ts'
import { CommandPaletteItem } from './CommandPaletteItem.tsx'
import './command-palette.css'

/** Every command with a name, to be found by typing. */
export function CommandPalette({ onClose }: { onClose: () => void }) {
  const [query, setQuery] = useState('')
  const [selected, setSelected] = useState(0)
  const commands = useCommandExecutor()
  const found = findCommands(query, useShortcutContextValue('runtime'))
  const trap = useFocusTrap<HTMLDivElement>()
  const listId = useId()
  // The same ids serve the rows, `aria-activedescendant` and the scrolling below, so their format
  // has to agree in all of them.
  const itemId = (index: number) => `${listId}-${index}`

  useShortcutContext({ commandPaletteVisible: true }, { commandPaletteVisible: false })
  // While the palette is mounted, its layer blocks the shortcuts of lower scopes.
  useShortcutLayer(true, {
    id: 'command-palette',
    type: 'commandPalette',
    scope: 'commandPalette',
    blocksLowerScopes: true,
    dismiss: onClose,
  })
  useEffect(() => {
    // The rows never take the focus, so the browser wouldn't scroll to the selected one by itself.
    // `nearest` leaves the list still when the row is already visible.
    document.getElementById(`${listId}-${selected}`)?.scrollIntoView({ block: 'nearest' })
  }, [listId, selected])

  const run = (command: ShortcutCommand) => {
    // A disabled command does nothing and leaves the palette open.
    if (!commands.isEnabled(command.id)) return
    onClose()
    void commands.execute(command.id)
  }
  const chooseByKey = (event: KeyboardEvent) => {
    // During input method composition, Enter and the arrows belong to the candidate list and
    // mustn't run a command.
    if (event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const command = found[selected]
    // Wraps at both ends: with three commands, ArrowUp on the first gives (0 - 1 + 3) % 3 = 2.
    // With none found the index stays 0, as a remainder by 0 would be NaN.
    if (step) setSelected(found.length && (selected + step + found.length) % found.length)
    else if (event.key === 'Enter' && command) run(command)
    else return
    // Keeps the arrows from moving the text cursor. Other keys have returned before this and type
    // as usual.
    event.preventDefault()
    event.stopPropagation()
  }

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape and the close button do the same.
    <div
      className="scrim"
      onMouseDown={(event) => {
        // Presses inside the palette bubble up to here too, but with another target, and so don't
        // close it.
        if (event.target === event.currentTarget) onClose()
      }}
    >
      <div
        {...trap}
        role="dialog"
        aria-modal="true"
        aria-label={translate('shortcut.palette.aria_label')}
        className="command-palette"
        data-shortcut-scope="commandPalette"
        data-shortcut-owner="commandPalette"
      >
        <div className="find">
          <Icon icon={Search} />
          <input
            // biome-ignore lint/a11y/noAutofocus: the palette is opened to type into it.
            autoFocus
            role="combobox"
            aria-expanded="true"
            aria-controls={listId}
            aria-activedescendant={found.length > 0 ? itemId(selected) : undefined}
            aria-label={translate('shortcut.palette.search_placeholder')}
            placeholder={translate('shortcut.palette.search_placeholder')}
            spellCheck={false}
            value={query}
            onChange={(event) => {
              setQuery(event.target.value)
              // The old index points into the previous results and could lie beyond the end of the
              // new ones.
              setSelected(0)
            }}
            onKeyDown={chooseByKey}
          />
          <CloseButton label={translate('shortcut.palette.close')} onClick={onClose} />
        </div>
        <div
          role="listbox"
          id={listId}
          className="list"
          aria-label={translate('shortcut.palette.aria_label')}
        >
          {found.map((command, index) => (
            <CommandPaletteItem
              key={command.id}
              id={itemId(index)}
              command={command}
              selected={index === selected}
              onSelect={() => setSelected(index)}
              onRun={() => run(command)}
            />
          ))}
          {found.length === 0 && <p className="none">{translate('shortcut.palette.empty')}</p>}
        </div>
      </div>
    </div>,
    document.body,
  )
}

/** By title in either language, or by id. */
export function findCommands(query: string, runtime: ShortcutRuntime): ShortcutCommand[] {
  return SHORTCUT_COMMANDS.filter((command) => {
    // `app.shortcuts.open` is left out everywhere but on the desktop.
    if (!command.discoverable || (command.id === 'app.shortcuts.open' && runtime !== 'desktop')) return false
    // Both titles are searched whatever the current language is. An empty query is contained in
    // any text and so finds every command that passed the check above.
    const text = [getCommandTitle(command, 'zh'), getCommandTitle(command, 'en'), command.title, command.id]
    return text.join(' ').toLocaleLowerCase().includes(query.toLocaleLowerCase())
  })
}
