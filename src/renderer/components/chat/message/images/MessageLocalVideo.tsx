/*
 * Reads a video file into a blob and plays it from an object URL. The URL is shared through
 * `videoUrlCache` under a key made from tab and path: a mounted video acquires it once and
 * releases it in the cleanup of its effect.
 */
import { useEffect, useState } from 'react'
import { normalizeAgentFilePath } from '#renderer/agent-files/agent-file-path.ts'
import { getMediaKey, videoUrlCache } from '#renderer/agent-files/media-caches.ts'
import { getHostChannels, isDesktopMode } from '#renderer/client/host.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { MessageVideo } from './MessageVideo.tsx'
import { readImage } from './use-image-data.ts'

interface MessageLocalVideoProps {
  /** As the agent wrote it. */
  src: string
  alt?: string
  tabId: string
}

/** A video file in an answer. */
export function MessageLocalVideo({ src, alt, tabId }: MessageLocalVideoProps) {
  const { url, error } = useVideoUrl(normalizeAgentFilePath(src), tabId)
  if (url) return <MessageVideo url={url} alt={alt} />
  if (error === undefined) return <div className="message-image-state">视频加载中...</div>
  return <div className="message-image-state error">[视频加载失败: {error || '未知错误'}]</div>
}

/** All places that show a video share one copy of it, which is kept while any of them is there. */
function useVideoUrl(path: string, tabId: string): { url?: string; error?: string } {
  const key = getMediaKey(tabId, path)
  const [loaded, setLoaded] = useState<{ key: string; url?: string; error?: string }>()

  useEffect(() => {
    // Reading may outlast the component. `isShown` keeps a late result from acquiring what nobody
    // would release, `isRetained` keeps the cleanup from releasing what was never acquired.
    let isShown = true
    let isRetained = false
    const show = (url: string) => {
      isRetained = true
      setLoaded({ key, url })
    }
    const load = async () => {
      const video = await readVideo(path, tabId)
      if (!isShown) return
      const url = URL.createObjectURL(video)
      const { value, inserted } = videoUrlCache.setAndAcquire(key, { url }, video.size)
      // When two places read the same file at once, the later one drops its own URL and shows the
      // one in the cache.
      if (!inserted) URL.revokeObjectURL(url)
      show(value.url)
    }

    const known = videoUrlCache.acquire(key)
    if (known) show(known.url)
    else load().catch((error) => isShown && setLoaded({ key, error: getErrorMessage(error) }))
    return () => {
      isShown = false
      if (isRetained) videoUrlCache.release(key)
    }
  }, [path, tabId, key])

  // After a change of path the state still belongs to the old key and is passed over.
  return loaded?.key === key ? loaded : { url: videoUrlCache.peek(key)?.url }
}

async function readVideo(path: string, tabId: string): Promise<Blob> {
  if (isDesktopMode()) return (await getHostChannels().invoke('page:open-video', path, tabId)) as File
  const { data, error } = await readImage(path, tabId)
  if (!data) throw new Error(error || '视频加载失败')
  // `fetch` decodes the `data:` address into a blob without going to the network.
  return await (await fetch(data)).blob()
}
