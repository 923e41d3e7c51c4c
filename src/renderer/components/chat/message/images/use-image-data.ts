import { useEffect, useMemo, useState } from 'react'
import { getMediaKey, imageDataCache } from '#renderer/agent-files/media-caches.ts'
import { ApiClient } from '#renderer/client/api-client.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'

/** An image file as a `data:` address. Neither field is set while it is read. */
export interface ImageData {
  data?: string
  /** Why it can't be shown; may be empty. */
  error?: string
}

/** The page can't read files itself; the host reads those that the user has picked or the tab's agent may read. */
export function useImageData(path: string, tabId: string, isUserSelected = false): ImageData {
  const key = getMediaKey(tabId, path)
  const known = useMemo(() => imageDataCache.get(key), [key])
  const [read, setRead] = useState<ImageData & { key: string }>()

  useEffect(() => {
    if (known) return
    let isCurrent = true
    readImage(path, tabId, isUserSelected).then((image) => {
      if (image.data) imageDataCache.set(key, image.data)
      if (isCurrent) setRead({ ...image, key })
    }, console.error)
    return () => {
      isCurrent = false
    }
  }, [path, tabId, isUserSelected, key, known])

  if (known) return { data: known }
  return read?.key === key ? read : {}
}

export async function readImage(path: string, tabId: string, isUserSelected = false): Promise<ImageData> {
  try {
    const answer = await ApiClient.readImage(path, isUserSelected, tabId)
    return answer.success ? { data: answer.data } : { error: answer.error || '' }
  } catch (error) {
    return { error: getErrorMessage(error) }
  }
}
