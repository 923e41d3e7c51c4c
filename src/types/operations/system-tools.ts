/*
 * Types the operations for speech recognition, its model and the microphone, and one that launches
 * Chrome for debugging. Most answer with a `Result`, whose `success` must be checked before the
 * other fields are read.
 */
import type { Failure, NoInput, Operation, Result } from './operation.ts'

export interface ChromeLaunchAnswer {
  success: boolean
  /** A text for the user, also of a success. */
  message: string
}

export interface SpeechModelStatus {
  status: 'not-downloaded' | 'downloading' | 'ready' | 'error'
  model: string
  /** Percent. */
  progress: number
}

/**
 * Shares `model` and `progress` with the status type, but has no 'not-downloaded' state. The byte
 * and file counts are optional, so a reader must cope with `progress` alone.
 */
export interface SpeechModelDownload extends Pick<SpeechModelStatus, 'model' | 'progress'> {
  status: 'downloading' | 'ready' | 'error'
  loadedBytes?: number
  totalBytes?: number
  loadedFiles?: number
  totalFiles?: number
  currentFile?: string
}

export interface SystemToolOperations {
  /** 32-bit samples of one channel, 16,000 for each second. */
  'whisper:transcribe': Operation<
    { audioBuffer: ArrayBuffer; language?: string },
    { success: true; text: string } | (Failure & { text: '' })
  >
  'whisper:request-microphone-access': Operation<NoInput, Result<{ status: string }>>
  'whisper:get-status': Operation<NoInput, Result<SpeechModelStatus>>
  'whisper:download-model': Operation<NoInput, Result>
  'whisper:set-model': Operation<{ model: string }, Result<SpeechModelStatus>>
  'browser:launch-chrome-with-debug': Operation<{ port: number }, ChromeLaunchAnswer>
}
