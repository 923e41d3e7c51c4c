/*
 * Takes a press of the button through the whole way from microphone to text. The state goes from
 * idle over starting, recording and transcribing back to idle, and a failure on the way shows an
 * error for five seconds. The running recording is kept in a ref, where stop and the cleanup on
 * unmounting find it. A missing model is fetched first, and recording then needs a new press.
 */
import { useEffect, useRef, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { recordSpeech, type SpeechRecording } from './record-speech.ts'
import { type SpeechModelState, useSpeechModel } from './use-speech-model.ts'

/** Milliseconds. */
const MAX_RECORDING_TIME = 180_000
const ERROR_TIME = 5000

export type VoiceState =
  { status: 'idle' | 'starting' | 'recording' | 'transcribing' } | { status: 'error'; error: string }

interface VoiceRecorderOptions {
  language: 'english' | 'chinese'
  onResult: (text: string) => void
  /** Asks whether the missing model may be downloaded. */
  confirmDownload: (model: string) => Promise<boolean>
  record?: () => Promise<SpeechRecording>
}

interface VoiceRecorder {
  state: VoiceState
  model: SpeechModelState
  /** Starts or ends a recording, or gets the model for it. */
  toggle: () => void
}

/** Records what the user says and has the host write it down. */
export function useVoiceRecorder({
  language,
  onResult,
  confirmDownload,
  record = recordSpeech,
}: VoiceRecorderOptions): VoiceRecorder {
  const [state, setState] = useState<VoiceState>({ status: 'idle' })
  const { status } = state
  const recording = useRef<SpeechRecording>(undefined)
  const isShown = useRef(true)
  const model = useSpeechModel()

  useEffect(() => {
    // Set again here because React's strict mode runs the cleanup and then the effect once more on
    // the same refs.
    isShown.current = true
    return () => {
      isShown.current = false
      recording.current?.discard()
    }
  }, [])

  /** What goes wrong is shown for a while. */
  const attempt = async (failure: string, step: () => Promise<void>) => {
    // Never rejects, so callers may ignore the promise. The failure text stands in for an error
    // with an empty message.
    try {
      await step()
    } catch (error) {
      setState({ status: 'error', error: (error as Error).message || failure })
    }
  }

  const start = () =>
    attempt('录音启动失败', async () => {
      // At once, or a second press would open the microphone again.
      setState({ status: 'starting' })
      // The model may have become ready, or the first check may have failed, so the host is asked
      // again before a download is offered.
      if (!model.isReady) {
        const { isReady, model: id } = await model.check()
        if (!isReady) {
          setState({ status: 'idle' })
          // The inner attempt catches a failed download itself, so the text about starting a
          // recording isn't used for it.
          if (await confirmDownload(id)) await attempt('模型下载失败', model.downloadModel)
          return
        }
      }
      const access = await ApiClient.whisperRequestMicrophoneAccess()
      if (!access.success) throw new Error(access.error || '麦克风权限不可用')
      const started = await record()
      // If the component went away while the microphone was opening, the cleanup has already run
      // and found nothing to discard.
      if (!isShown.current) {
        started.discard()
        return
      }
      recording.current = started
      setState({ status: 'recording' })
    })

  const stop = useStableCallback(() =>
    attempt('识别失败', async () => {
      const finished = recording.current
      if (!finished) return
      // Cleared before the first await, so that a second stop, by press or by timer, finds nothing
      // and returns.
      recording.current = undefined
      setState({ status: 'transcribing' })
      const answer = await ApiClient.whisperTranscribe(await finished.finish(), language)
      // Success without text throws an empty message, which attempt replaces with its failure
      // text.
      if (!answer.text) throw new Error(answer.success ? '' : answer.error)
      onResult(answer.text)
      setState({ status: 'idle' })
    }),
  )

  useEffect(() => {
    if (state.status !== 'error') return
    const timer = setTimeout(() => setState({ status: 'idle' }), ERROR_TIME)
    // Depends on the state object, not on the status, so a new error gets its full time. A new
    // start clears the timer, which would otherwise set the recorder to idle midway.
    return () => clearTimeout(timer)
  }, [state])
  useEffect(() => {
    if (status !== 'recording') return
    const timer = setTimeout(stop, MAX_RECORDING_TIME)
    return () => clearTimeout(timer)
  }, [status, stop])

  return {
    state,
    model,
    toggle() {
      if (status === 'recording') void stop()
      else if (status === 'idle' || status === 'error') void start()
    },
  }
}
