import { useCallback, useEffect, useRef, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import type { SpeechModelDownload } from '#types/operations/system-tools.ts'

/** Milliseconds in which the end of a download is told. */
const FINISHED_TIME = 3000

export interface SpeechModelState {
  isReady: boolean
  /** How far the model has come, while it is being downloaded. */
  download?: Partial<SpeechModelDownload>
  isJustDownloaded: boolean
}

interface SpeechModel extends SpeechModelState {
  /** Answers the id of the chosen model; fails when the host can't tell. */
  check: () => Promise<{ isReady: boolean; model: string }>
  /** Fails unless the model is there at the end. */
  downloadModel: () => Promise<void>
}

/** Whether the host has the model that turns speech into text. */
export function useSpeechModel(): SpeechModel {
  const [isReady, setIsReady] = useState(false)
  const [download, setDownload] = useState<Partial<SpeechModelDownload>>()
  const [isJustDownloaded, setIsJustDownloaded] = useState(false)
  const model = useRef<string>(undefined)

  const check = useCallback(async () => {
    const answer = await ApiClient.whisperGetStatus()
    if (!answer.success) throw new Error(answer.error)
    const isReady = answer.status === 'ready'
    if (isReady) model.current = answer.model
    setIsReady(isReady)
    return { isReady, model: answer.model }
  }, [])

  useEffect(() => {
    const ends = [
      ApiClient.onWhisperDownloadProgress((progress) => {
        if (model.current !== undefined && progress.model !== model.current) return
        const isRunning = progress.status === 'downloading'
        setDownload(isRunning ? progress : undefined)
        if (!isRunning) setIsReady(progress.status === 'ready')
      }),
      ApiClient.onWhisperModelChanged(({ model: chosen, status, progress }) => {
        model.current = chosen
        setIsReady(status === 'ready')
        setDownload(status === 'downloading' ? { progress } : undefined)
        setIsJustDownloaded(false)
      }),
    ]
    // Whoever wants to speak is told what is missing.
    check().catch(() => {})
    return () => {
      for (const end of ends) end()
    }
  }, [check])

  useEffect(() => {
    if (!isJustDownloaded) return
    const timer = setTimeout(() => setIsJustDownloaded(false), FINISHED_TIME)
    return () => clearTimeout(timer)
  }, [isJustDownloaded])

  return {
    isReady,
    download: isReady ? undefined : download,
    isJustDownloaded,
    check,
    async downloadModel() {
      setDownload({})
      try {
        const answer = await ApiClient.whisperDownloadModel()
        if (!answer.success) throw new Error(answer.error)
        if (!(await check()).isReady) throw new Error('模型下载未完成，请稍后重试')
        setIsJustDownloaded(true)
      } finally {
        setDownload(undefined)
      }
    },
  }
}
