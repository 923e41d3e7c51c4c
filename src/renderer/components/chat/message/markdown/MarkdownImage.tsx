import { type ComponentProps, useContext } from 'react'
import type { ExtraProps } from 'react-markdown'
import { isVideoSource } from '#renderer/agent-files/agent-file-path.ts'
import { openDataUrlImage } from '#renderer/agent-files/open-agent-file.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { ActiveTabContext } from '../active-tab.ts'
import { AgentImageThumbnail } from '../images/AgentImageThumbnail.tsx'
import { MessageLocalVideo } from '../images/MessageLocalVideo.tsx'
import { MessageVideo } from '../images/MessageVideo.tsx'

const ENLARGE = { zh: '点击查看大图', en: 'Click to enlarge' }

/** What an answer shows may be a file or lie in the web, and be a video as well. */
export function MarkdownImage({ src = '', alt }: ComponentProps<'img'> & ExtraProps) {
  const tabId = useContext(ActiveTabContext)
  const enlargeHint = ENLARGE[useLanguage()]
  if (typeof src !== 'string' || !src) return alt
  const isRemote = /^(?:https?:|data:|\/\/)/i.test(src)
  if (isVideoSource(src)) {
    return isRemote ? (
      <MessageVideo url={src} alt={alt} />
    ) : (
      <MessageLocalVideo src={src} alt={alt} tabId={tabId} />
    )
  }
  if (!isRemote) return <AgentImageThumbnail src={src} alt={alt} tabId={tabId} />

  const enlarge = () =>
    src.startsWith('data:') ? openDataUrlImage(src) : window.open(src, '_blank', 'noopener')
  return (
    <figure className="message-image">
      <button type="button" title={enlargeHint} onClick={enlarge}>
        <img src={src} alt={alt || '图片'} loading="lazy" referrerPolicy="no-referrer" />
      </button>
      {alt && <figcaption>{alt}</figcaption>}
    </figure>
  )
}
