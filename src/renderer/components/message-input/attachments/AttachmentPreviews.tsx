/*
 * Lists the attachments of a message as chips that open or remove them. AttachmentPreviews picks
 * ImagePreview or FilePreview for each attachment; these supply texts, picture and way of opening,
 * and Chip draws the common frame. Removal goes back up through onRemove, and the list changes
 * when the parent passes new attachments.
 */
import { FileText, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { openFileWithSystem, openImage } from '#renderer/agent-files/open-agent-file.ts'
import { useImageData } from '#renderer/components/chat/message/images/use-image-data.ts'
import { ImageGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import type { OrderedAttachment } from '#renderer/state/attachment-tokens.ts'
import type { Language } from '#renderer/text/language.ts'
import { fillText } from '#renderer/text/translate.ts'
import { isUserSelected } from './create-attachment.ts'

/**
 * fillText puts the attachment's name in place of {name}, which gives each button a label of its
 * own for screen readers. The texts without it serve as tooltip hints.
 */
const TEXTS = {
  zh: {
    enlarge: '点击查看大图',
    viewImage: '查看图片 {name}',
    openFile: '点击打开文件',
    openNamedFile: '打开文件 {name}',
    removeImage: '删除图片 {name}',
    removeFile: '删除文件 {name}',
  },
  en: {
    enlarge: 'Click to enlarge',
    viewImage: 'View image {name}',
    openFile: 'Click to open file',
    openNamedFile: 'Open file {name}',
    removeImage: 'Remove image {name}',
    removeFile: 'Remove file {name}',
  },
}

interface AttachmentPreviewsProps {
  language: Language
  tabId: string
  attachments: OrderedAttachment[]
  onRemove: (attachment: OrderedAttachment) => void
}

/**
 * `place` gathers language and tabId, which both kinds of preview get unchanged.
 */
export function AttachmentPreviews({ attachments, onRemove, ...place }: AttachmentPreviewsProps) {
  // Without attachments there is no list element at all, so no empty list is announced or takes up
  // space.
  if (attachments.length === 0) return null
  return (
    <ul className="attachments">
      {attachments.map((attachment) => {
        // Both components take PreviewProps, so one element below serves either kind.
        const Preview = attachment.isImage ? ImagePreview : FilePreview
        return (
          <Preview
            key={attachment.id}
            {...place}
            attachment={attachment}
            onRemove={() => onRemove(attachment)}
          />
        )
      })}
    </ul>
  )
}

/**
 * Here onRemove takes no argument: the list has already bound it to this attachment.
 */
interface PreviewProps {
  language: Language
  tabId: string
  attachment: OrderedAttachment
  onRemove: () => void
}

/**
 * Shows a general image icon until the data is there, and keeps it if none comes. The chip can be
 * opened and removed meanwhile.
 */
function ImagePreview({ language, tabId, attachment, onRemove }: PreviewProps) {
  const { name, path } = attachment
  // The last argument tells whether the user picked the image or it was merely named by its path,
  // which decides how it may be read.
  const { data } = useImageData(path, tabId, isUserSelected(attachment))
  const texts = TEXTS[language]
  return (
    <Chip
      attachment={attachment}
      hint={texts.enlarge}
      openLabel={fillText(texts.viewImage, { name })}
      removeLabel={fillText(texts.removeImage, { name })}
      onOpen={() => void openImage(path, data ?? '')}
      onRemove={onRemove}
    >
      {data ? <img src={data} alt="" /> : <Icon icon={ImageGlyph} small />}
    </Chip>
  )
}

/**
 * Needs no data from the file: a fixed icon stands before the name, and opening hands the path to
 * the system.
 */
function FilePreview({ language, attachment, onRemove }: PreviewProps) {
  const { name, path } = attachment
  const texts = TEXTS[language]
  return (
    <Chip
      attachment={attachment}
      hint={texts.openFile}
      openLabel={fillText(texts.openNamedFile, { name })}
      removeLabel={fillText(texts.removeFile, { name })}
      onOpen={() => void openFileWithSystem(path)}
      onRemove={onRemove}
    >
      <Icon icon={FileText} small />
    </Chip>
  )
}

interface ChipProps {
  attachment: OrderedAttachment
  hint: string
  openLabel: string
  removeLabel: string
  onOpen: () => void
  onRemove: () => void
  /** The picture before its name. */
  children: ReactNode
}

/**
 * Opening and removing are two buttons side by side, because a button can't contain another. The
 * tooltip covers the first one and has three lines: the full name, which the chip may cut off, the
 * path and the hint.
 */
function Chip({ attachment, hint, openLabel, removeLabel, onOpen, onRemove, children }: ChipProps) {
  const { name, path } = attachment
  return (
    <li>
      <Tooltip content={`${name}\n${path}\n${hint}`}>
        <button type="button" aria-label={openLabel} onClick={onOpen}>
          {children}
          <span className="truncate">{name}</span>
        </button>
      </Tooltip>
      <button type="button" className="remove" aria-label={removeLabel} onClick={onRemove}>
        <Icon icon={X} />
      </button>
    </li>
  )
}
