/*
 * Shows the images and files that came with a message. Each kind is chosen on its own: uploads
 * that the message carries win, and references read from its text are used when there are none. A
 * click on a file hands its path to openFileWithSystem.
 */
import { FileText } from 'lucide-react'
import { openFileWithSystem } from '#renderer/agent-files/open-agent-file.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { formatFileSize } from '#renderer/text/format-file-size.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { ReferenceFile, ReferenceImage } from './attachment-references.ts'
import { MessageUploadedImage } from './images/MessageUploadedImage.tsx'

const TEXTS = {
  zh: { reference: '引用', open: '点击打开文件' },
  en: { reference: 'Reference', open: 'Click to open file' },
}

interface MessageAttachmentsProps {
  message: ChatMessage
  tabId: string
  /** Named in the text: all that a stored history has of them. */
  referenceImages: ReferenceImage[]
  referenceFiles: ReferenceFile[]
}

export function MessageAttachments({
  message,
  tabId,
  referenceImages,
  referenceFiles,
}: MessageAttachmentsProps) {
  const { uploadedImages = [], uploadedFiles = [] } = message
  // The two lists are never merged: with one upload and two references, one image is shown.
  const images = uploadedImages.length > 0 ? uploadedImages : referenceImages
  // Files read from the text have a size of 0 and isReference set, so their row says that they are
  // references instead of giving a size.
  const files = uploadedFiles.length > 0 ? uploadedFiles : referenceFiles
  const texts = TEXTS[useLanguage()]
  return (
    <>
      {images.length > 0 && (
        <div className="images">
          {images.map((image) => (
            <MessageUploadedImage key={image.path} {...image} tabId={tabId} />
          ))}
        </div>
      )}
      {files.length > 0 && (
        <div className="files">
          {files.map(({ id, path, name, size, isReference }) => (
            <button type="button" key={id} title={texts.open} onClick={() => openFileWithSystem(path)}>
              <Icon icon={FileText} small />
              <span className="truncate">{name}</span>
              <span className="meta num">{isReference ? texts.reference : formatFileSize(size)}</span>
            </button>
          ))}
        </div>
      )}
    </>
  )
}
