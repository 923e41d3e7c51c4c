interface SpeechModel {
  label: string
  downloadSizeBytes: number
}

/** The models that turn speech into text on the user's own machine. */
export const WHISPER_MODELS = {
  'sensevoice/sensevoice-small-int8': { label: 'SenseVoice Small INT8', downloadSizeBytes: 239_549_735 },
  'Velmora/whisper-base': { label: 'Whisper Base', downloadSizeBytes: 79_677_901 },
  'Velmora/whisper-small': { label: 'Whisper Small', downloadSizeBytes: 251_875_316 },
} satisfies Record<string, SpeechModel>

export type WhisperModelId = keyof typeof WHISPER_MODELS

export const DEFAULT_WHISPER_MODEL: WhisperModelId = 'sensevoice/sensevoice-small-int8'

/** The default model for every id that isn't one of the table. */
export function normalizeWhisperModel(id: unknown): WhisperModelId {
  return typeof id === 'string' && Object.hasOwn(WHISPER_MODELS, id)
    ? (id as WhisperModelId)
    : DEFAULT_WHISPER_MODEL
}

export function formatWhisperModelSize(id: WhisperModelId): string {
  return `${Math.round(WHISPER_MODELS[id].downloadSizeBytes / 1024 ** 2)} MB`
}
