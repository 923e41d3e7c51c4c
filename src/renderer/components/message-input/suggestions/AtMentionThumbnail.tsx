import { useEffect, useRef, useState } from 'react'
import { getMediaKey, mentionThumbnailCache } from '#renderer/agent-files/media-caches.ts'
import { readImage } from '#renderer/components/chat/message/images/use-image-data.ts'
import { FileGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'

/** A small picture of an image file, or a file's icon when the agent may not read it. */
export function AtMentionThumbnail({ path, tabId }: { path: string; tabId: string }) {
  const key = getMediaKey(tabId, path)
  const [data, setData] = useState(() => mentionThumbnailCache.get(key))
  const place = useRef<HTMLSpanElement>(null)

  useEffect(() => {
    if (!place.current) return
    // Images are large: only those that the user gets to see are read.
    const observer = new IntersectionObserver(([entry]) => {
      if (!entry?.isIntersecting) return
      observer.disconnect()
      readImage(path, tabId).then((image) => {
        mentionThumbnailCache.set(key, image.data ?? '')
        setData(image.data ?? '')
      }, console.error)
    })
    observer.observe(place.current)
    return () => observer.disconnect()
  }, [key, path, tabId])

  if (data) return <img src={data} alt="" />
  return data === '' ? <Icon icon={FileGlyph} /> : <span ref={place} className="skeleton" />
}
