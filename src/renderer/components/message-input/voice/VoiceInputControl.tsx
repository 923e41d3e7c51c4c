/*
 * Shows the microphone button with a status text beside it, and gives what was recognised to
 * onResult. useVoiceRecorder holds the state and decides what a press does; this component turns
 * that state into texts in the chosen language and supplies the question asked before a download.
 * A running download takes the place of the button altogether.
 */
import { Mic } from 'lucide-react'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import type { Language } from '#renderer/text/language.ts'
import { fillText } from '#renderer/text/translate.ts'
import {
  formatWhisperModelSize,
  normalizeWhisperModel,
  WHISPER_MODELS,
} from '#shared/constants/speech-models.ts'
import { formatModelDownloadProgress } from './format-download-progress.ts'
import { useVoiceRecorder } from './use-voice-recorder.ts'

const TEXTS = {
  zh: {
    downloadTitle: '下载语音模型',
    downloadMessage: '当前选择 {label}，需要下载约 {size} 用于本地离线识别，是否继续？',
    downloaded: '下载完成',
    voice: '语音输入（本地离线）',
    /** What happens, and the button's name meanwhile. */
    starting: ['准备录音…', '准备录音'],
    recording: ['录音中…点击停止', '点击停止录音'],
    transcribing: ['识别中…', '识别中'],
  },
  en: {
    downloadTitle: 'Download Voice Model',
    downloadMessage: '{label} is selected and requires a ~{size} download for offline recognition. Continue?',
    downloaded: 'Download complete',
    voice: 'Voice input (offline)',
    starting: ['Preparing recording...', 'Preparing recording'],
    recording: ['Recording... click to stop', 'Click to stop recording'],
    transcribing: ['Transcribing...', 'Transcribing'],
  },
} as const

interface VoiceInputControlProps {
  language: Language
  disabled: boolean
  onResult: (text: string) => void
}

export function VoiceInputControl({ language, disabled, onResult }: VoiceInputControlProps) {
  const texts = TEXTS[language]
  const confirm = useConfirm()
  const { state, model, toggle } = useVoiceRecorder({
    language: language === 'en' ? 'english' : 'chinese',
    onResult,
    confirmDownload(id) {
      // The id comes from the host as a plain string, so it is normalized before it serves as a
      // key of WHISPER_MODELS.
      const chosen = normalizeWhisperModel(id)
      const { label } = WHISPER_MODELS[chosen]
      const size = formatWhisperModelSize(chosen)
      // The recorder waits for this answer and downloads only if it is true.
      return confirm({
        title: texts.downloadTitle,
        message: fillText(texts.downloadMessage, { label, size }),
      })
    },
  })

  // An empty object counts as a download too. The recorder sets one before the first progress
  // arrives, so the button is gone from the start and the text says that the download is being
  // prepared.
  if (model.download) {
    return <VoiceStatus text={formatModelDownloadProgress(model.download, language)} />
  }
  const { status } = state
  // The other three statuses are looked up by name, so their keys in TEXTS must match those of
  // VoiceState in both languages. When idle, the text is empty except for the short time after a
  // download; an error shows its own message, and the button keeps its usual name.
  const [progress, label] =
    status === 'idle' || status === 'error'
      ? [status === 'error' ? state.error : model.isJustDownloaded ? texts.downloaded : '', texts.voice]
      : texts[status]
  // These are the two states in which toggle does nothing. Recording is not among them, since the
  // same button must end it.
  const isBusy = status === 'starting' || status === 'transcribing'
  return (
    <>
      <VoiceStatus text={progress} isError={status === 'error'} />
      <IconButton
        className={`voice ${status}`}
        icon={Mic}
        label={label}
        isBusy={isBusy}
        disabled={disabled || isBusy}
        onClick={toggle}
      />
    </>
  )
}

/** Beside the button. Where there is no room for all of it, it shows under the pointer. */
function VoiceStatus({ text, isError = false }: { text: string; isError?: boolean }) {
  return (
    <Tooltip content={text} onlyWhenOverflow>
      <span role="status" className={`voice-status meta truncate ${isError ? 'error' : ''}`}>
        {text}
      </span>
    </Tooltip>
  )
}
