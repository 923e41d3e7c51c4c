import type { NoInput, Operation } from './operation.ts'

export interface ChromeLaunchAnswer {
  success: boolean
  /** A text for the user, also of a success. */
  message: string
}

export interface SystemToolOperations {
  /** 32-bit samples of one channel, 16,000 for each second. */
  'whisper:transcribe': Operation<{ audioBuffer: ArrayBuffer; language?: string }>
  'whisper:request-microphone-access': Operation<NoInput, { success: true; status: 'granted' }>
  'whisper:get-status': Operation<NoInput>
  'whisper:download-model': Operation<NoInput>
  'whisper:set-model': Operation<{ model: string }>
  'browser:launch-chrome-with-debug': Operation<{ port: number }, ChromeLaunchAnswer>
}
