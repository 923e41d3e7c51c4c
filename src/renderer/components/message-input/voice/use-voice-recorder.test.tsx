/*
 * Tests the voice recorder hook through a small button that shows its state as text. The host is
 * replaced by mocks behind the bridge and the microphone by the record option, so a press runs the
 * real steps of the hook and of its speech model. Each test sets the model's status before it
 * renders, because the hook asks for it as soon as it is mounted.
 */
import { act } from 'react'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { KorvaneBridge } from '#types/bridge.ts'
import type { SpeechModelDownload } from '#types/operations/system-tools.ts'
import { useVoiceRecorder } from './use-voice-recorder.ts'

const samples = new Float32Array([0.5, -0.5])
const finish = vi.fn(async () => samples)
const record = vi.fn(async () => ({ finish, discard() {} }))
const confirmDownload = vi.fn(async () => true)
const whisperGetStatus = vi.fn<KorvaneBridge['whisperGetStatus']>()
const whisperDownloadModel = vi.fn<KorvaneBridge['whisperDownloadModel']>()
const whisperTranscribe = vi.fn<KorvaneBridge['whisperTranscribe']>()
const onResult = vi.fn()
let tellProgress: (progress: SpeechModelDownload) => void

const answerStatus = (status: 'ready' | 'not-downloaded') =>
  whisperGetStatus.mockResolvedValue({ success: true, status, model: 'chosen', progress: 0 })

beforeEach(() => {
  // Forgets the calls of the test before, which the counts below rely on. The implementations
  // given to vi.fn above stay in place.
  vi.clearAllMocks()
  whisperTranscribe.mockResolvedValue({ success: true, text: '你好' })
  whisperDownloadModel.mockResolvedValue({ success: true })
  stubBridge({
    whisperGetStatus,
    whisperDownloadModel,
    whisperTranscribe,
    whisperRequestMicrophoneAccess: async () => ({ success: true, status: 'granted' }),
    onWhisperDownloadProgress(listener) {
      // Keeps the hook's listener, so that a test can report progress as the host would.
      tellProgress = listener
      return () => {}
    },
    onWhisperModelChanged: () => () => {},
  })
})

function Recorder() {
  const { state, model, toggle } = useVoiceRecorder({
    language: 'chinese',
    onResult,
    confirmDownload,
    record,
  })
  // The recorder's status is idle during a download, so that must be read from the model. An error
  // comes before both.
  const text = state.status === 'error' ? state.error : model.download ? 'downloading' : state.status
  return (
    <button type="button" aria-label="speak" onClick={toggle}>
      {text}
    </button>
  )
}

it('writes down what was said, at the latest after three minutes', async () => {
  answerStatus('ready')
  const page = await renderPage(<Recorder />)
  await page.click('speak')
  expect(page.text()).toBe('recording')
  await page.click('speak')
  expect(whisperTranscribe).toHaveBeenCalledExactlyOnceWith(samples, 'chinese')
  expect(onResult).toHaveBeenCalledExactlyOnceWith('你好')

  // Faked only now, so the first recording runs on real time. The timer that ends the second one
  // is set after this and can be moved forward.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await act(async () => page.control('speak').click())
  // This is the full recording limit. No second press follows, so the second result can only come
  // from the timer.
  await act(() => vi.advanceTimersByTimeAsync(180_000))
  expect(onResult).toHaveBeenCalledTimes(2)
})

it('says what went wrong, and asks the host nothing about silence', async () => {
  answerStatus('ready')
  // The samples are awaited before the host is called, so a failing finish means that
  // whisperTranscribe is never reached.
  finish.mockRejectedValueOnce(new Error('no sound'))
  const page = await renderPage(<Recorder />)
  await page.click('speak')
  await page.click('speak')
  expect(page.text()).toBe('no sound')
  expect(whisperTranscribe).not.toHaveBeenCalled()

  // A successful answer without text counts as a failure. It brings no message of its own, so the
  // general one is shown.
  whisperTranscribe.mockResolvedValueOnce({ success: true, text: '' })
  await page.click('speak')
  await page.click('speak')
  expect(page.text()).toBe('识别失败')
})

it('gets the missing model only when the user agrees, and a failure leaves the button usable', async () => {
  answerStatus('not-downloaded')
  const page = await renderPage(<Recorder />)
  // Refuses just the first time; the later presses get the default answer, true.
  confirmDownload.mockResolvedValueOnce(false)
  await page.click('speak')
  expect(page.text()).toBe('idle')
  expect(whisperDownloadModel).not.toHaveBeenCalled()

  // Held open so that the text can be read while the download is still running.
  const download = Promise.withResolvers<{ success: false; error: string }>()
  whisperDownloadModel.mockReturnValueOnce(download.promise)
  await page.click('speak')
  await act(async () => tellProgress({ status: 'downloading', model: 'chosen', progress: 10 }))
  expect(page.text()).toBe('downloading')
  await act(async () => download.resolve({ success: false, error: 'no network' }))
  expect(page.text()).toBe('no network')

  // The hook asks for the status again after the download and fails unless the model is ready, so
  // the answer must change here.
  whisperDownloadModel.mockImplementationOnce(async () => {
    answerStatus('ready')
    return { success: true }
  })
  // The first press only fetches the model; it takes another to start recording.
  await page.click('speak')
  await page.click('speak')
  expect(page.text()).toBe('recording')
})

it('opens the microphone once, however often the button is pressed', async () => {
  // Both the check on mounting and the one after the first press wait for this promise, so the
  // second press comes while the recorder is starting. The button here is never disabled, so the
  // hook itself has to ignore that press.
  const status = Promise.withResolvers<Awaited<ReturnType<KorvaneBridge['whisperGetStatus']>>>()
  whisperGetStatus.mockReturnValue(status.promise)
  const page = await renderPage(<Recorder />)
  await page.click('speak')
  await page.click('speak')
  await act(async () => status.resolve({ success: true, status: 'ready', model: 'chosen', progress: 0 }))
  await expect.poll(page.text).toBe('recording')
  expect(record).toHaveBeenCalledOnce()
})
