/*
 * Offers what can be done with a file at a given point: reference it by a page event, copy its
 * path or, in desktop mode only, show it in its folder. Each item runs its action and then calls
 * onClose, since the owner and not this menu holds the open state.
 */
import { AtSign, Copy } from 'lucide-react'
import { getFileName } from '#renderer/agent-files/agent-file-path.ts'
import { copyFilePath, revealFile } from '#renderer/agent-files/file-actions.ts'
import { isDesktopMode } from '#renderer/client/host.ts'
import { OpenFolderGlyph } from '#renderer/components/icons/glyphs.ts'
import { ContextMenu, MenuItem } from '#renderer/components/ui/ContextMenu.tsx'
import { sendPageEvent } from '#renderer/state/page-events.ts'
import type { Language } from '#renderer/text/language.ts'

/**
 * The whole set of one language also goes to revealFile, so the last three texts are handed on and
 * not used as labels here.
 */
const TEXTS = {
  zh: {
    reference: '引用',
    copyPath: '复制文件路径',
    reveal: '打开文件所在目录',
    revealRefused: '无法打开所在目录：',
    revealFailed: '打开所在目录失败：',
    fileMissing: '文件不存在',
  },
  en: {
    reference: 'Reference',
    copyPath: 'Copy File Path',
    reveal: 'Open Containing Folder',
    revealRefused: 'Cannot reveal file: ',
    revealFailed: 'Reveal failed: ',
    fileMissing: 'file not found',
  },
}

interface InlineFileContextMenuProps {
  menu: { x: number; y: number; filePath: string }
  lang: Language
  onClose: () => void
}

export function InlineFileContextMenu({ menu, lang, onClose }: InlineFileContextMenuProps) {
  const { x, y, filePath } = menu
  const texts = TEXTS[lang]
  const fileName = getFileName(filePath)
  // Builds the handler of an item. The action isn't awaited, so the menu closes without waiting
  // for a promise it may return.
  const closeAnd = (action: () => unknown) => () => {
    action()
    onClose()
  }
  return (
    <ContextMenu
      x={x}
      y={y}
      label={fileName}
      layerId={`inline-file-context-menu:${filePath}`}
      onClose={onClose}
    >
      <MenuItem
        icon={AtSign}
        onSelect={closeAnd(() => sendPageEvent('korvane:add-file-reference', { filePath, fileName }))}
      >
        {texts.reference}
      </MenuItem>
      <MenuItem icon={Copy} onSelect={closeAnd(() => copyFilePath(filePath))}>
        {texts.copyPath}
      </MenuItem>
      {isDesktopMode() && (
        <MenuItem icon={OpenFolderGlyph} onSelect={closeAnd(() => revealFile(filePath, texts))}>
          {texts.reveal}
        </MenuItem>
      )}
    </ContextMenu>
  )
}
