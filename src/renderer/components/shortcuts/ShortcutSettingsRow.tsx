/*
 * Renders one binding as a table row that switches between showing its keys and recording new
 * ones. The row holds no capture state: it reports each press through `onCapture` and receives the
 * result back as `capture`. Saving and restoring are left to the parent, which checks for
 * conflicts, while clearing goes straight to the store because giving up keys can't collide.
 * Without a capture the row shows the keys that the store has in effect.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { formatKeyCombo, keyComboFromEvent } from '#renderer/shortcuts/key-combo.ts'
import type { CommandBinding } from '#renderer/shortcuts/keybinding-store.ts'
import { useShortcuts } from '#renderer/shortcuts/use-shortcuts.ts'
import { translate } from '#renderer/text/translate.ts'

/** A new key combination that is being pressed for a binding. */
export interface KeyCapture {
  bindingId: string
  /**
   * Decides on saving whether the pressed keys take the place of the present ones or join them.
   */
  mode: 'replace' | 'add'
  /** Absent until one was pressed. */
  keys?: string
}

interface ShortcutSettingsRowProps {
  binding: CommandBinding
  title: string
  /** Present while this row's keys are being changed. */
  capture?: KeyCapture
  /** The message tells why a press wasn't taken. */
  onCapture: (capture: KeyCapture | undefined, message?: string) => void
  onSave: () => void
  onRestoreDefault: () => void
}

const text = (name: string) => translate(`shortcut.settings.${name}`)

export function ShortcutSettingsRow({
  binding,
  title,
  capture,
  onCapture,
  onSave,
  onRestoreDefault,
}: ShortcutSettingsRowProps) {
  const { keybindings } = useShortcuts()
  const { os } = keybindings
  const keys = keybindings.getEffectiveKeys(binding)
  // Both the store and the single binding have to allow changes.
  const canChange = keybindings.isEditable && binding.configurable
  // If the translation gives this key back, the cell shows the raw scope name.
  const scopeKey = `shortcut.scope.${binding.scope}`
  const scope = translate(scopeKey)

  const edit = useRef<HTMLButtonElement>(null)
  const isCapturing = capture !== undefined
  useEffect(() => {
    // The cleanup runs when the capture ends, after the edit button is back in the page. It moves
    // the focus only if nothing else has it, so a control that the user has moved on to keeps it.
    if (!isCapturing) return
    return () => {
      // What had the focus has gone with the capture.
      if (document.activeElement === document.body) edit.current?.focus()
    }
  }, [isCapturing])

  const record = (event: KeyboardEvent) => {
    const pressed = keyComboFromEvent(event.nativeEvent, os)
    // These lead on to the buttons or end the capture, as everywhere.
    if (pressed === 'Tab' || pressed === 'Shift+Tab' || event.key === 'Escape') return
    // Comes before the check below, so that even a press that yields no combination can't trigger
    // the browser or another shortcut.
    event.preventDefault()
    event.stopPropagation()
    if (!pressed || !capture) return
    // The first part needs a modifier at the start and the second needs the whole string: `Ctrl+K`
    // and `F5` pass, `K`, `Shift+F5` and `F13` don't.
    const isAllowed = /^(Mod|Ctrl|Meta|Alt)\+|^F([1-9]|1[0-2])$/.test(pressed)
    // A refused press hands back the capture unchanged, so a combination accepted earlier remains
    // and can still be saved.
    onCapture(isAllowed ? { ...capture, keys: pressed } : capture, isAllowed ? '' : text('modifier_required'))
  }
  // Starts without `keys`, which keeps the save button disabled until a combination is accepted.
  const begin = (mode: KeyCapture['mode']) => () => onCapture({ bindingId: binding.id, mode })

  return (
    <tr>
      <td>{title}</td>
      <td>
        {capture ? (
          <button
            type="button"
            // biome-ignore lint/a11y/noAutofocus: the user has asked to press keys now.
            autoFocus
            className="btn sm"
            data-shortcut-owner="shortcutCapture"
            onKeyDown={record}
          >
            {capture.keys ? formatKeyCombo(capture.keys, os) : text('press_keys')}
          </button>
        ) : keys.length > 0 ? (
          keys.map((key) => <kbd key={key}>{formatKeyCombo(key, os)}</kbd>)
        ) : (
          <span className="meta">{text('not_set')}</span>
        )}
      </td>
      <td className="meta">
        {scope === scopeKey ? binding.scope : scope}
        {binding.availability === 'desktop' && <span className="badge">{text('desktop')}</span>}
      </td>
      <td className="actions">
        {capture ? (
          <>
            <button type="button" className="btn primary sm" disabled={!capture.keys} onClick={onSave}>
              {text('save')}
            </button>
            <button type="button" className="btn quiet sm" onClick={() => onCapture(undefined)}>
              {text('cancel')}
            </button>
          </>
        ) : (
          <>
            <button
              ref={edit}
              type="button"
              className="btn quiet sm"
              disabled={!canChange}
              onClick={begin('replace')}
            >
              {text('modify')}
            </button>
            <button type="button" className="btn quiet sm" disabled={!canChange} onClick={begin('add')}>
              {text('add')}
            </button>
            <button
              type="button"
              className="btn quiet sm"
              disabled={!canChange || keys.length === 0}
              onClick={() => keybindings.setOverride(binding.id, []).catch(console.error)}
            >
              {text('clear')}
            </button>
            <button type="button" className="btn quiet sm" disabled={!canChange} onClick={onRestoreDefault}>
              {text('restore_default')}
            </button>
          </>
        )}
      </td>
    </tr>
  )
}
