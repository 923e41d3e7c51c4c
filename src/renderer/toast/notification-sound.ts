/**
 * Plays a notification sound made from two oscillators, without an audio file. One audio context
 * is made at the first call and shared by later ones. A failure ends as a warning, so callers
 * needn't handle it.
 */
let audio: AudioContext | undefined

/** Two short rising tones. */
export function playNotificationSound(): void {
  try {
    if (!audio || audio.state === 'closed') audio = new AudioContext()
    // Browsers may keep a context suspended until the user has interacted with the page. A refused
    // resume is ignored.
    if (audio.state === 'suspended') audio.resume().catch(() => {})
    const now = audio.currentTime
    // The tones overlap by 20 ms: the second starts at 80 ms, the first ends at 100 ms.
    playTone(audio, { start: now, end: now + 0.1, from: 880, to: 1320, volume: 0.15 })
    playTone(audio, { start: now + 0.08, end: now + 0.2, from: 1100, to: 1650, volume: 0.12 })
  } catch (error) {
    console.warn('The notification sound can’t be played:', error)
  }
}

interface Tone {
  start: number
  end: number
  /** Hertz, reached 60 ms after the start. */
  from: number
  to: number
  volume: number
}

/**
 * Wires oscillator to gain to output, scheduled on the context's own clock.
 */
function playTone(audio: AudioContext, { start, end, from, to, volume }: Tone): void {
  const tone = audio.createOscillator()
  tone.frequency.setValueAtTime(from, start)
  tone.frequency.exponentialRampToValueAtTime(to, start + 0.06)
  const gain = audio.createGain()
  gain.gain.setValueAtTime(volume, start)
  // An exponential ramp can't reach zero, so it fades to a value close to it before the stop,
  // which avoids a click.
  gain.gain.exponentialRampToValueAtTime(0.001, end)
  tone.connect(gain).connect(audio.destination)
  tone.start(start)
  tone.stop(end)
}
