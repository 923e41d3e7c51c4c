import { type MouseEvent, useState } from 'react'
import { pressByKey } from '#renderer/components/ui/press-by-key.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { InlineFileContextMenu } from './InlineFileContextMenu.tsx'

/** For an element that stands for a file: a press opens the file, the right button its menu. */
export function useFileActions(filePath: string, open: () => void) {
  const lang = useLanguage()
  const [menuAt, setMenuAt] = useState<{ x: number; y: number }>()
  const attributes = {
    role: 'button',
    tabIndex: 0,
    onClick: open,
    onKeyDown: pressByKey,
    ...openMenuAtPointer(setMenuAt),
  }
  const menu = menuAt && (
    <InlineFileContextMenu menu={{ ...menuAt, filePath }} lang={lang} onClose={() => setMenuAt(undefined)} />
  )
  return { attributes, menu }
}

/** The right button neither selects nor focuses what it is pressed on. */
export function openMenuAtPointer(open: (position: { x: number; y: number }) => void) {
  return {
    onMouseDown(event: MouseEvent<HTMLElement>) {
      if (event.button !== 2) return
      event.preventDefault()
      event.stopPropagation()
      event.currentTarget.blur()
    },
    onContextMenu(event: MouseEvent<HTMLElement>) {
      event.preventDefault()
      event.stopPropagation()
      open({ x: event.clientX, y: event.clientY })
    },
  }
}
