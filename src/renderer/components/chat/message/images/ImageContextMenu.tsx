import { AtSign, Copy, Download, ImageIcon } from 'lucide-react'
import { getFileName } from '#renderer/agent-files/agent-file-path.ts'
import { copyFilePath, revealFile } from '#renderer/agent-files/file-actions.ts'
import { ApiClient } from '#renderer/client/api-client.ts'
import { isDesktopMode } from '#renderer/client/host.ts'
import { OpenFolderGlyph } from '#renderer/components/icons/glyphs.ts'
import { ContextMenu, MenuItem } from '#renderer/components/ui/ContextMenu.tsx'
import { sendPageEvent } from '#renderer/state/page-events.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { showToast } from '#renderer/toast/toast.ts'

const TEXTS = {
  zh: {
    saveAs: '另存为...',
    saveFailed: '另存为失败：',
    copyImage: '复制图片',
    imageCopied: '图片已复制',
    copyFailed: '复制图片失败：',
    unknownError: '未知错误',
    reference: '引用',
    reveal: '打开文件所在目录',
    revealRefused: '打开文件所在目录失败：',
    revealFailed: '打开文件所在目录失败：',
    fileMissing: '文件不存在',
    copyPath: '复制文件路径',
  },
  en: {
    saveAs: 'Save As...',
    saveFailed: 'Save failed: ',
    copyImage: 'Copy Image',
    imageCopied: 'Image copied',
    copyFailed: 'Copy image failed: ',
    unknownError: 'Unknown error',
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
  const fileName = props.fileName || getFileName(filePath) || 'image.png'
  const texts = TEXTS[useLanguage()]

  const save = async () => {
    const answer = await ApiClient.saveImageAs(imageData, fileName)
    if (answer.success || ('canceled' in answer && answer.canceled)) return
    showToast('error', texts.saveFailed + (answer.error || texts.unknownError))
  }
  const copy = async () => {
    const answer = await ApiClient.copyImage(imageData)
    if (answer.success) showToast('success', texts.imageCopied)
    else showToast('error', texts.copyFailed + (answer.error || texts.unknownError))
  }
  const run = (action: () => Promise<void>) => () => {
    onClose()
    action().catch((error) => console.error('[ImageContextMenu] 菜单操作失败:', error))
  }
  return (
    <ContextMenu x={x} y={y} label={fileName} layerId={`image-context-menu:${filePath}`} onClose={onClose}>
      <MenuItem icon={Download} onSelect={run(save)}>
        {texts.saveAs}
      </MenuItem>
      <MenuItem icon={ImageIcon} onSelect={run(copy)}>
        {texts.copyImage}
      </MenuItem>
      <hr />
      <MenuItem
        icon={AtSign}
        onSelect={run(async () => sendPageEvent('korvane:add-file-reference', { filePath, fileName }))}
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
