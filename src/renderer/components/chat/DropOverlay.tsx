/*
 * Covers the conversation with a hint, in the user's language, while files are dragged over it.
 */
import { Paperclip } from 'lucide-react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'

export function DropOverlay() {
  return (
    <div className="drop-overlay">
      <Icon icon={Paperclip} />
      {useLanguage() === 'zh' ? '释放以上传文件' : 'Drop to upload'}
    </div>
  )
}
