/** What the speech models take: samples of one channel, as many for each second. */
const SAMPLE_RATE = 16_000
/** Milliseconds of sound in one piece. */
const TIME_SLICE = 250
/** Less than this holds no sound. */
const MIN_SIZE = 1000

export interface SpeechRecording {
  /** Ends the recording and answers its samples. */
  finish: () => Promise<Float32Array<ArrayBuffer>>
  discard: () => void
}

export async function recordSpeech(): Promise<SpeechRecording> {
  const stream = await openMicrophone()
  const recorder = new MediaRecorder(stream)
  const pieces: Blob[] = []
  const close = () => {
    for (const track of stream.getTracks()) track.stop()
  }
  recorder.ondataavailable = ({ data }) => void (data.size > 0 && pieces.push(data))
  try {
    recorder.start(TIME_SLICE)
  } catch (error) {
    close()
    throw error
  }
  return {
    async finish() {
      const isStopped = new Promise((resolve) => {
        recorder.onstop = resolve
      })
      if (recorder.state !== 'inactive') {
        recorder.stop()
        await isStopped
      }
      close()
      const recording = new Blob(pieces, { type: recorder.mimeType || 'audio/webm' })
      if (recording.size < MIN_SIZE) throw new Error('麦克风未采集到音频，请检查系统麦克风权限和输入设备')
      return await decodeSpeech(await recording.arrayBuffer())
    },
    discard: close,
  }
}

async function openMicrophone(): Promise<MediaStream> {
  const stream = await navigator.mediaDevices
    .getUserMedia({ audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true } })
    .catch((error) => {
      throw error.name === 'NotAllowedError' ? new Error('麦克风权限被拒绝') : error
    })
  if (stream.getAudioTracks().some(({ readyState, enabled }) => readyState === 'live' && enabled))
    return stream
  for (const track of stream.getTracks()) track.stop()
  throw new Error('麦克风没有可用的音频轨道，请检查系统输入设备')
}

/** The browser brings the sound to the rate of the context. */
async function decodeSpeech(recording: ArrayBuffer): Promise<Float32Array<ArrayBuffer>> {
  const sound = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(recording)
  return sound.getChannelData(0)
}
