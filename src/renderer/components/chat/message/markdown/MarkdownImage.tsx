/*
 * Picks the component for an image in an answer by two questions: whether the browser can load the
 * address itself, and whether it is a video. Files are read through the active tab, which comes
 * from the context.
 */
import { type ComponentProps, useContext, useState } from 'react'
import type { ExtraProps } from 'react-markdown'
import { isVideoSource } from '#renderer/agent-files/agent-file-path.ts'
import { openDataUrlImage } from '#renderer/agent-files/open-agent-file.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { ActiveTabContext } from '../active-tab.ts'
import { AgentImageThumbnail } from '../images/AgentImageThumbnail.tsx'
import { MessageLocalVideo } from '../images/MessageLocalVideo.tsx'
import { MessageVideo } from '../images/MessageVideo.tsx'

const TEXTS = {
  zh: { enlarge: '点击查看大图', failed: '图片加载失败：' },
  en: { enlarge: 'Click to enlarge', failed: 'Image failed to load: ' },
}

/** What an answer shows may be a file or lie in the web, and be a video as well. */
export function MarkdownImage({ src = '', alt }: ComponentProps<'img'> & ExtraProps) {
  const tabId = useContext(ActiveTabContext)
  if (typeof src !== 'string' || !src) return alt
  // What begins with `http:`, `https:`, `data:` or `//` is left to the browser. Anything else,
  // such as `/a/b.png` or `C:/b.png`, is taken for a file.
  const isRemote = /^(?:https?:|data:|\/\/)/i.test(src)
  if (isVideoSource(src)) {
    return isRemote ? (
      <MessageVideo url={src} alt={alt} />
    ) : (
      <MessageLocalVideo src={src} alt={alt} tabId={tabId} />
    )
  }
  if (!isRemote) return <AgentImageThumbnail src={src} alt={alt} tabId={tabId} />
  return <WebImage src={src} alt={alt} />
}

function WebImage({ src, alt }: { src: string; alt?: string }) {
  const texts = TEXTS[useLanguage()]
  // Keeps the address that failed instead of a flag, so another `src` in the same place is tried
  // without a reset.
  const [failedSrc, setFailedSrc] = useState<string>()
  if (failedSrc === src) {
    return (
      <div className="message-image-state error">
        {texts.failed}
        {alt || src}
      </div>
    )
  }
  // Browsers refuse to open a `data:` address as a page of its own, so such an image takes another
  // way.
  const enlarge = () =>
    src.startsWith('data:') ? openDataUrlImage(src) : window.open(src, '_blank', 'noopener')
  return (
    <figure className="message-image">
      <button type="button" title={texts.enlarge} onClick={enlarge}>
        <img
          src={src}
          alt={alt || '图片'}
          loading="lazy"
          referrerPolicy="no-referrer"
          onError={() => setFailedSrc(src)}
        />
      </button>
      {alt && <figcaption>{alt}</figcaption>}
    </figure>
  )
}
