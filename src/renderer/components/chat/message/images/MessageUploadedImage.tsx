/*
 * Shows an image of a user message, or a line that tells of loading or failure. The file's name
 * serves as caption, alternative text and name for saving.
 */
import { useLanguage } from '#renderer/text/use-language.ts'
import { LocalImage } from './LocalImage.tsx'
import { useImageData } from './use-image-data.ts'
import './message-image.css'

const TEXTS = {
  zh: { loading: '图片加载中...', failed: '图片加载失败：', unavailable: '文件不可用' },
  en: { loading: 'Loading image...', failed: 'Image failed to load: ', unavailable: 'file unavailable' },
}

interface MessageUploadedImageProps {
  /** As the file is called: a `%20` in it is no blank. */
  path: string
  name: string
  tabId: string
}

/** An image that belongs to a user message. */
export function MessageUploadedImage({ path, name, tabId }: MessageUploadedImageProps) {
  // The path goes in unchanged, unlike an address that an agent wrote.
  const { data, error } = useImageData(path, tabId)
  const texts = TEXTS[useLanguage()]
  if (data) return <LocalImage path={path} data={data} alt={name} caption={name} fileName={name} />
  // An empty error is a failure too and gets the `unavailable` text.
  if (error === undefined) return <div className="message-image-state">{texts.loading}</div>
  return (
    <div className="message-image-state error">
      {texts.failed}
      {error || texts.unavailable}
    </div>
  )
}
