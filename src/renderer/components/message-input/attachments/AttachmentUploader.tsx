/*
 * Offers a button that opens the browser's file chooser and passes on those files that can be
 * taken. The visible button clicks a hidden file input, whose change event runs the choice through
 * selectPickedFiles, with a notice for what is refused.
 */
import { Paperclip } from 'lucide-react'
import { useRef } from 'react'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import type { Language } from '#renderer/text/language.ts'
import { fillText } from '#renderer/text/translate.ts'
import { type AttachmentRefusal, MAX_ATTACHMENTS, selectPickedFiles } from './attachment-limits.ts'

/**
 * The refusals are named like the values of AttachmentRefusal, by which `refuse` finds them. The
 * sizes are written out here while the check uses constants, so a changed limit needs both.
 */
const TEXTS = {
  zh: {
    upload: '上传附件 (最多{max}个)',
    attach: '附件',
    tooMany: '最多只能上传 {max} 个附件',
    imageTooLarge: '图片 {name} 超过 30MB 限制',
    fileTooLarge: '文件 {name} 超过 800MB 限制',
  },
  en: {
    upload: 'Upload attachments (max {max})',
    attach: 'Attach',
    tooMany: 'Maximum {max} attachments allowed',
    imageTooLarge: 'Image {name} exceeds 30MB limit',
    fileTooLarge: 'File {name} exceeds 800MB limit',
  },
}

interface AttachmentUploaderProps {
  language: Language
  /** How many the message has already. */
  count: number
  isUploading: boolean
  onFiles: (files: File[]) => void
}

export function AttachmentUploader({ language, count, isUploading, onFiles }: AttachmentUploaderProps) {
  const texts = TEXTS[language]
  const chooser = useRef<HTMLInputElement>(null)
  const confirm = useConfirm()
  // Returns the promise of the notice, so selectPickedFiles can wait until one is closed before it
  // shows the next.
  const refuse = (reason: AttachmentRefusal, name: string) =>
    confirm({ message: fillText(texts[reason], { max: MAX_ATTACHMENTS, name }), isNotice: true })
  return (
    <>
      <IconButton
        icon={Paperclip}
        label={fillText(texts.upload, { max: MAX_ATTACHMENTS })}
        aria-label={texts.attach}
        isBusy={isUploading}
        disabled={count >= MAX_ATTACHMENTS}
        onClick={() => chooser.current?.click()}
      />
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        onChange={async ({ currentTarget }) => {
          // Copied into an array first, since resetting the value empties the input's own list.
          const files = [...(currentTarget.files ?? [])]
          // The same file can be chosen again.
          currentTarget.value = ''
          onFiles(await selectPickedFiles(files, count, refuse))
        }}
      />
    </>
  )
}
