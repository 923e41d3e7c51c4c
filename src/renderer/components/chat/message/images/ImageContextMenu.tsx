/*
 * Shows a menu for one image at a given point and hands each choice to the file and image actions.
 * Saving and copying use the content already in hand, the other entries the file's path. Every
 * choice closes the menu before it acts.
 */
import { AtSign, Copy, Download, ImageIcon } from 'lucide-react'
import { getFileName } from '#renderer/agent-files/agent-file-path.ts'
import { copyFilePath, revealFile } from '#renderer/agent-files/file-actions.ts'
import { copyImage, saveImage } from '#renderer/agent-files/image-actions.ts'
import { isDesktopMode } from '#renderer/client/host.ts'
import { OpenFolderGlyph } from '#renderer/components/icons/glyphs.ts'
import { ContextMenu, MenuItem } from '#renderer/components/ui/ContextMenu.tsx'
import { sendPageEvent } from '#renderer/state/page-events.ts'
import { useLanguage } from '#renderer/text/use-language.ts'

/**
 * The texts of the chosen language also go as a whole to `revealFile`, so its keys matter outside
 * the menu too.
 */
const TEXTS = {
  zh: {
    saveAs: '另存为...',
    copyImage: '复制图片',
    reference: '引用',
    reveal: '打开文件所在目录',
    revealRefused: '打开文件所在目录失败：',
    revealFailed: '打开文件所在目录失败：',
    fileMissing: '文件不存在',
    copyPath: '复制文件路径',
  },
  en: {
    saveAs: 'Save As...',
    copyImage: 'Copy Image',
    reference: 'Reference',
    reveal: 'Open Containing Folder',
    revealRefused: 'Reveal failed: ',
    revealFailed: 'Reveal failed: ',
    fileMissing: 'File not found',
    copyPath: 'Copy File Path',
  },
}

interface ImageContextMenuProps {
  x: number
  y: number
  /** The image as a `data:` address. */
  imageData: string
  filePath: string
  fileName?: string
  onClose: () => void
}

export function ImageContextMenu(props: ImageContextMenuProps) {
  const { x, y, imageData, filePath, onClose } = props
  // An empty name counts as none, hence `||`: the name in the path comes next, then `image.png`.
  // The result labels the menu, names the saved file and goes with the reference.
  const fileName = props.fileName || getFileName(filePath) || 'image.png'
  const texts = TEXTS[useLanguage()]

  // Only builds the handler. What the action returns is dropped, a promise too, so an action has
  // to report its own failure.
  const run = (action: () => unknown) => () => {
    onClose()
    action()
  }
  // The layer's id holds the path, so menus of different files have different ids.
  return (
    <ContextMenu x={x} y={y} label={fileName} layerId={`image-context-menu:${filePath}`} onClose={onClose}>
      <MenuItem icon={Download} onSelect={run(() => saveImage(imageData, fileName))}>
        {texts.saveAs}
      </MenuItem>
      <MenuItem icon={ImageIcon} onSelect={run(() => copyImage(imageData))}>
        {texts.copyImage}
      </MenuItem>
      <hr />
      <MenuItem
        icon={AtSign}
        onSelect={run(() => sendPageEvent('korvane:add-file-reference', { filePath, fileName }))}
      >
        {texts.reference}
      </MenuItem>
      {isDesktopMode() && (
        <MenuItem icon={OpenFolderGlyph} onSelect={run(() => revealFile(filePath, texts))}>
          {texts.reveal}
        </MenuItem>
      )}
      <MenuItem icon={Copy} onSelect={run(() => copyFilePath(filePath))}>
        {texts.copyPath}
      </MenuItem>
    </ContextMenu>
  )
}
