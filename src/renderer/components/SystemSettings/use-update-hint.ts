import { useEffect, useState, useSyncExternalStore } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { getUpdateInfo, subscribeUpdateInfo } from '#renderer/state/workbench/update-info.ts'

export interface UpdateHint {
  status: 'hidden' | 'available' | 'downloading' | 'restarting' | 'error'
  /** Of the new version, while it is on its way. */
  percent: number
  /** Of the new version, once one is known. */
  version: string | undefined
  /** The user hasn't looked at it yet. */
  isNew: boolean
  markSeen: () => void
  download: () => Promise<void>
}

/** A newer version of Korvane, from the first word of it to the restart. */
export function useUpdateHint(): UpdateHint {
  const version = useSyncExternalStore(subscribeUpdateInfo, getUpdateInfo)?.version
  const [isNew, setIsNew] = useState(version !== undefined)
  const [{ status, percent }, setProgress] = useState<Pick<UpdateHint, 'status' | 'percent'>>({
    status: version === undefined ? 'hidden' : 'available',
    percent: 0,
  })

  useEffect(() => {
    const ends = [
      subscribeUpdateInfo(() => {
        setIsNew(true)
        setProgress({ status: 'available', percent: 0 })
      }),
      ApiClient.onUpdateDownloadProgress(({ percent }) =>
        setProgress({ status: 'downloading', percent: Math.min(Math.max(Math.round(percent), 0), 100) }),
      ),
      ApiClient.onUpdateDownloaded(() => setProgress({ status: 'restarting', percent: 100 })),
      ApiClient.onUpdateError(() =>
        setProgress({ status: getUpdateInfo() ? 'error' : 'hidden', percent: 0 }),
      ),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [])

  return {
    status,
    percent,
    version,
    isNew,
    markSeen: () => setIsNew(false),
    async download() {
      setProgress({ status: 'downloading', percent: 0 })
      try {
        await ApiClient.downloadUpdate()
      } catch (error) {
        console.error('[Updater] 下载更新失败:', error)
        setProgress({ status: 'error', percent: 0 })
      }
    },
  }
}
