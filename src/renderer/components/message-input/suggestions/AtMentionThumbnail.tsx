import { useEffect, useState } from 'react'
import { getMediaKey, mentionThumbnailCache } from '#renderer/agent-files/media-caches.ts'
import { readImage } from '#renderer/components/chat/message/images/use-image-data.ts'
import { FileGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'

/** A small picture of an image file, or a file's icon when the agent may not read it. */
export function AtMentionThumbnail({ path, tabId }: { path: string; tabId: string }) {
  const key = getMediaKey(tabId, path)
  const [data, setData] = useState(() => mentionThumbnailCache.get(key))

  useEffect(() => {
    if (mentionThumbnailCache.has(key)) return
    let isShown = true
    readImage(path, tabId).then((image) => {
      const read = image.data ?? ''
      mentionThumbnailCache.set(key, read)
      if (isShown) setData(read)
    }, console.error)
    return () => {
      isShown = false
    }
  }, [key, path, tabId])

  if (data) return <img src={data} alt="" />
  return data === '' ? <Icon icon={FileGlyph} /> : <span className="skeleton" />
}
