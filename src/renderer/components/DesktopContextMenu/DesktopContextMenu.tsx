/*
 * Shows a context menu in the desktop window, made up from what was right-clicked. A listener on
 * the window turns an event that the page left alone into a `MenuRequest`, or into undefined when
 * there is nothing to offer; that one state decides whether the menu is drawn and with which
 * entries. The image entries pass what `readImage` gets to the image actions, while the editing
 * entries send a command name to the host.
 */
import { ClipboardPaste, Copy, Download, ImageIcon, Scissors, TextSelect } from 'lucide-react'
import { useEffect, useState } from 'react'
import { copyImage, saveImage } from '#renderer/agent-files/image-actions.ts'
import { getHostChannels, isDesktopMode } from '#renderer/client/host.ts'
import { ContextMenu, MenuItem } from '#renderer/components/ui/ContextMenu.tsx'
import { isEditableTarget } from '#renderer/shortcuts/shortcut-context-store.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { fileNameOf, readImage } from './image-content.ts'
import { TEXTS } from './texts.ts'

interface MenuRequest {
  x: number
  y: number
  image?: HTMLImageElement
  isEditable: boolean
  hasSelection: boolean
}

/** The window's menu for images, selected text and fields, where no part of the page shows one of its own. */
export function DesktopContextMenu() {
  const texts = TEXTS[useLanguage()]
  const [request, setRequest] = useState<MenuRequest>()
  useEffect(() => {
    if (!isDesktopMode()) return
    const open = (event: MouseEvent) => {
      // The event bubbles through the page before it reaches the window, so an element with a menu
      // of its own has already prevented the default here.
      if (event.defaultPrevented) return
      // Also keeps the browser's menu away where nothing is offered.
      event.preventDefault()
      // An undefined result closes a menu that is still open from an earlier click.
      setRequest(describeRequest(event))
    }
    addEventListener('contextmenu', open)
    return () => removeEventListener('contextmenu', open)
  }, [])
  if (!request) return null

  const { x, y, image, isEditable, hasSelection } = request
  const close = () => setRequest(undefined)
  // Closes before the action starts, so a slow save doesn't keep the menu on the screen. Nobody
  // awaits the action, so its rejection is logged here.
  const run = (action: () => Promise<unknown>) => () => {
    close()
    action().catch(console.error)
  }
  const edit = (command: string) => run(() => getHostChannels().invoke('page:edit', command))
  return (
    <ContextMenu x={x} y={y} label={texts.menu} layerId="desktop-context-menu" scope="app" onClose={close}>
      {image && (
        <>
          <MenuItem
            icon={Download}
            onSelect={run(() => saveImage(readImage(image.currentSrc), fileNameOf(image.currentSrc)))}
          >
            {texts.saveAs}
          </MenuItem>
          <MenuItem icon={ImageIcon} onSelect={run(() => copyImage(readImage(image.currentSrc)))}>
            {texts.copyImage}
          </MenuItem>
        </>
      )}
      {image && (isEditable || hasSelection) && <hr />}
      {hasSelection && (
        <MenuItem icon={Copy} onSelect={edit('copy')}>
          {texts.copy}
        </MenuItem>
      )}
      {isEditable && hasSelection && (
        <MenuItem icon={Scissors} onSelect={edit('cut')}>
          {texts.cut}
        </MenuItem>
      )}
      {isEditable && (
        <>
          <MenuItem icon={ClipboardPaste} onSelect={edit('paste')}>
            {texts.paste}
          </MenuItem>
          <hr />
        </>
      )}
      {(isEditable || hasSelection) && (
        <MenuItem icon={TextSelect} onSelect={edit('selectAll')}>
          {texts.selectAll}
        </MenuItem>
      )}
    </ContextMenu>
  )
}

/** Undefined when there is nothing to offer. */
function describeRequest({ target, clientX: x, clientY: y }: MouseEvent): MenuRequest | undefined {
  const image = target instanceof HTMLImageElement ? target : undefined
  const isEditable = isEditableTarget(target)
  // `getSelection` doesn't reliably cover text inside a field, so the field's two ends are
  // compared: 0 and 5 is a selection, 3 and 3 just a cursor. An input without text selection, such
  // as a checkbox, has null for both and counts as having none.
  const hasSelection =
    target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
      ? target.selectionStart !== target.selectionEnd
      : getSelection()?.isCollapsed === false
  return image || isEditable || hasSelection ? { x, y, image, isEditable, hasSelection } : undefined
}
