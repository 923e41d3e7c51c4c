/*
 * Lists the shortcut bindings and coordinates their editing, while the keys themselves live in the
 * KeybindingStore. A row reports a pressed combination through `onCapture`; `save` then either
 * writes it or, if another binding holds the key, stores a pending change and asks. Confirming
 * goes through `replaceConflict`, which changes both bindings in one call. Capture, pending change
 * and message belong together, and `endCapture` resets all three. There is one capture for the
 * whole table, so only one row is edited at a time.
 */
import { Search } from 'lucide-react'
import { type KeyboardEvent, useState, useSyncExternalStore } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Empty } from '#renderer/components/ui/Empty.tsx'
import { useFocusTrap } from '#renderer/components/ui/use-focus-trap.ts'
import { formatKeyCombo } from '#renderer/shortcuts/key-combo.ts'
import type { CommandBinding, KeybindingStore } from '#renderer/shortcuts/keybinding-store.ts'
import { getCommand, getCommandTitle } from '#renderer/shortcuts/shortcut-commands.ts'
import { useShortcutContext, useShortcuts } from '#renderer/shortcuts/use-shortcuts.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { translate } from '#renderer/text/translate.ts'
import { type KeyCapture, ShortcutSettingsRow } from './ShortcutSettingsRow.tsx'
import { findShortcutConflict, type ShortcutConflict } from './shortcut-conflict.ts'
import './shortcut-settings.css'

const text = (name: string, parameters?: Record<string, string | number>) =>
  translate(`shortcut.settings.${name}`, parameters)

/** The keys that a binding gets once another one has given up the key that collides. */
interface PendingChange {
  bindingId: string
  /**
   * The complete list to store for the binding, whereas `conflict.key` is the single key that the
   * other binding gives up.
   */
  keys: string[]
  conflict: ShortcutConflict
}

/** Every binding with its keys, which the user can change for the system in front of them. */
export function ShortcutSettings() {
  const { keybindings } = useShortcuts()
  // The snapshot itself isn't used. The subscription makes the table render again after an
  // override changes, and the keys are then read from the store.
  useSyncExternalStore(keybindings.subscribe, keybindings.getSnapshot)
  const [query, setQuery] = useState('')
  const [capture, setCapture] = useState<KeyCapture>()
  const [message, setMessage] = useState('')
  const [pending, setPending] = useState<PendingChange>()
  // Tells the shortcut system that a capture is running, and takes that back when the capture
  // ends.
  useShortcutContext({ shortcutCaptureActive: capture !== undefined }, { shortcutCaptureActive: false })

  const { isEditable } = keybindings
  const bindings = findBindings(keybindings, query)

  const endCapture = (message = '') => {
    setCapture(undefined)
    setPending(undefined)
    setMessage(message)
  }
  /** Answers true when another command has one of the keys: the user is asked first. */
  const askForConflict = (bindingId: string, keys: string[], newKeys = keys) => {
    const conflict = findShortcutConflict(keybindings, bindingId, newKeys)
    if (!conflict) return false
    const other = keybindings.getBinding(conflict.bindingId)
    setPending({ bindingId, keys, conflict })
    setMessage(
      text('conflict', {
        shortcut: formatKeyCombo(conflict.key, keybindings.os),
        command: other ? getBindingTitle(other) : conflict.bindingId,
      }),
    )
    return true
  }
  const save = async () => {
    const binding = capture && keybindings.getBinding(capture.bindingId)
    if (!binding || !capture.keys) return
    // With `Mod+K` present, adding `Mod+J` stores both, while replacing stores `Mod+J` alone.
    const present = capture.mode === 'add' ? keybindings.getEffectiveKeys(binding) : []
    const keys = [...present, capture.keys]
    // The capture stays open while the user is asked, so that cancelling leads back to it.
    if (askForConflict(binding.id, keys, [capture.keys])) return
    // A failed write changes only the message. Capture and keys remain, and the user can save
    // again.
    await keybindings.setOverride(binding.id, keys).then(
      () => endCapture(text('saved')),
      () => setMessage(text('save_failed')),
    )
  }
  const replaceConflict = async () => {
    if (!pending) return
    const { bindingId, keys, conflict } = pending
    // Here too a failure keeps the pending change, so the question stays and can be answered
    // again.
    await keybindings.replaceConflict(bindingId, keys, conflict.bindingId, conflict.key).then(
      () => endCapture(text('conflict_replaced')),
      () => setMessage(text('replace_failed')),
    )
  }
  const restoreDefault = (binding: CommandBinding) => {
    // Has to come first: it clears the pending change and the message, and would otherwise wipe
    // out the question that `askForConflict` puts there.
    endCapture()
    // If the user agrees to replace, the default keys are stored as an override of their own.
    // Without a conflict the override is simply dropped.
    if (askForConflict(binding.id, keybindings.getDefaultKeys(binding))) return
    keybindings.resetOverride(binding.id).catch(console.error)
  }
  const restoreAll = () =>
    keybindings.resetAll().then(
      () => endCapture(text('reset_all_success')),
      () => setMessage(text('reset_failed')),
    )

  const endCaptureByKey = (event: KeyboardEvent) => {
    // The row lets Escape bubble up to here. With no capture or question open, it passes on to
    // whatever lies further out.
    if (!(capture || pending) || event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    endCapture()
  }

  return (
    <section className="shortcut-settings" aria-label={text('aria_label')} onKeyDown={endCaptureByKey}>
      <h2>{translate('settings.shortcuts')}</h2>
      <p>{text(isEditable ? 'description_editable' : 'description_readonly')}</p>
      <div className="tools">
        <span className="input">
          <Icon icon={Search} />
          <input
            type="search"
            aria-label={text('search_placeholder')}
            placeholder={text('search_placeholder')}
            value={query}
            onChange={(event) => setQuery(event.target.value)}
          />
        </span>
        <span className="meta num">{text('result_count', { count: bindings.length })}</span>
        <button type="button" className="btn quiet" disabled={!isEditable} onClick={restoreAll}>
          {text('reset_all')}
        </button>
      </div>
      {bindings.length === 0 ? (
        <Empty title={text('empty_title')}>{text('empty_description')}</Empty>
      ) : (
        <table className="table">
          <thead>
            <tr>
              <th>{text('column_command')}</th>
              <th>{text('column_shortcut')}</th>
              <th>{text('column_scope')}</th>
              <td />
            </tr>
          </thead>
          <tbody>
            {bindings.map((binding) => (
              <ShortcutSettingsRow
                key={binding.id}
                binding={binding}
                title={getBindingTitle(binding)}
                capture={capture?.bindingId === binding.id ? capture : undefined}
                onCapture={(capture, message = '') => {
                  setCapture(capture)
                  setMessage(message)
                  // A combination that was taken comes without a message, and the question about
                  // the earlier one no longer applies.
                  if (!message) setPending(undefined)
                }}
                onSave={save}
                onRestoreDefault={() => restoreDefault(binding)}
              />
            ))}
          </tbody>
        </table>
      )}
      <div role="status">
        {message && (
          <div className="notice">
            <span className="grow">{message}</span>
            {pending && (
              <ConflictChoice
                onReplace={replaceConflict}
                onCancel={() => {
                  // Only the question goes away. A running capture stays, so other keys can be
                  // pressed.
                  setPending(undefined)
                  setMessage('')
                }}
              />
            )}
          </div>
        )}
      </div>
    </section>
  )
}

/** Takes the focus, since it lies far from the row that it is about, and gives it back. */
function ConflictChoice({ onReplace, onCancel }: { onReplace: () => void; onCancel: () => void }) {
  const trap = useFocusTrap<HTMLDivElement>()
  return (
    <div {...trap}>
      <button type="button" className="btn sm" onClick={onReplace}>
        {text('replace_conflict')}
      </button>
      {/* biome-ignore lint/a11y/noAutofocus: a held Enter must not take the key from the other command. */}
      <button type="button" autoFocus className="btn quiet sm" onClick={onCancel}>
        {text('cancel')}
      </button>
    </div>
  )
}

function findBindings(keybindings: KeybindingStore, query: string): CommandBinding[] {
  // Spaces around the query are ignored, and an empty one matches every binding.
  const wanted = query.trim().toLocaleLowerCase()
  return keybindings.getAllBindings().filter((binding) => {
    const keys = keybindings.getEffectiveKeys(binding)
    const labels = keys.map((key) => formatKeyCombo(key, keybindings.os))
    const { id, title } = getCommand(binding.commandId)
    // Contains the keys both as stored and as displayed: on Linux `Mod+Alt+3` is also found as
    // `Ctrl+Alt+3`.
    const searched = [getBindingTitle(binding), title, id, ...keys, ...labels].join(' ')
    return searched.toLocaleLowerCase().includes(wanted)
  })
}

/** Some bindings of one command are named after their payload. */
function getBindingTitle({ commandId, payload = {} }: CommandBinding): string {
  const { tab, slot } = payload
  // A settings tab other than `quickstart` gets its own text key: tab `model` would give
  // `shortcut.command.app.settings.open.model`.
  const page = commandId === 'app.settings.open' && tab !== 'quickstart' ? `.${tab}` : ''
  const key = `shortcut.command.${commandId}${page}`
  const title = translate(key, slot === undefined ? {} : { slot })
  // Getting the key back counts as having no text for it, and the command's general title is used
  // instead.
  return title === key ? getCommandTitle(getCommand(commandId), getLanguage()) : title
}
