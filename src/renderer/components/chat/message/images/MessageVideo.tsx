/*
 * Shows a video with the browser's own controls and asks for no more than its metadata in advance.
 */
import { useLanguage } from '#renderer/text/use-language.ts'
import './message-image.css'

const PLAY = { zh: '点击播放视频', en: 'Click to play video' }
/**
 * Labels a video that has no `alt`, but never appears as a caption.
 */
const DEFAULT_CAPTION = '视频预览'

interface MessageVideoProps {
  url: string
  alt?: string
}

export function MessageVideo({ url, alt = DEFAULT_CAPTION }: MessageVideoProps) {
  return (
    <figure className="message-image">
      {/* biome-ignore lint/a11y/useMediaCaption: the agents' videos have none. */}
      <video src={url} controls preload="metadata" title={PLAY[useLanguage()]} aria-label={alt} />
      {alt && alt !== DEFAULT_CAPTION && <figcaption>{alt}</figcaption>}
    </figure>
  )
}
