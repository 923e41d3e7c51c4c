/**
 * Turns a run's length and its error into short Chinese text for a notification. An error is
 * reduced to its first telling line, then masked, and cut last, so that the masks see whole
 * values.
 */
const MAX_NOTIFICATION_ERROR_LENGTH = 100
const NO_DETAILS = '请打开 Korvane 查看详情'

export function formatTaskDuration(durationMs: number): string {
  const total = Math.max(0, Math.floor(durationMs / 1000))
  const minutes = Math.floor(total / 60)
  const seconds = total % 60
  if (minutes === 0) return `${seconds} 秒`
  return seconds === 0 ? `${minutes} 分钟` : `${minutes} 分 ${seconds} 秒`
}

/**
 * Applied in order: in `token: Bearer abc` the first rule must hide `abc`, since the second takes
 * only `Bearer` as the value.
 */
const MASKS: [RegExp, string][] = [
  [/\bBearer\s+[^\s,;]+/gi, 'Bearer [已隐藏]'],
  [/\b(api[_-]?key|token|secret)\s*[:=]\s*[^\s,;]+/gi, '$1=[已隐藏]'],
  [/\b(?:sk|xai|tvly)-[\w-]{8,}/g, '[已隐藏]'],
  [/https?:\/\/\S+/gi, '[链接]'],
  [/(?:file:\/\/)?(?:~\/|\/Users\/|\/home\/|[A-Za-z]:\\)\S*/g, '[本地路径]'],
  [/\s+/g, ' '],
]

/** The reason in one short line, fit to stand on a locked screen. */
export function sanitizeNotificationError(error = ''): string {
  const lines = error.split('\n').map((line) => line.trim())
  const reason = lines.find((line) => line && !/^at\s/i.test(line)) ?? ''
  const masked = MASKS.reduce((text, [form, mask]) => text.replace(form, mask), reason).trim()
  // Spreading splits by code points, so no emoji is halved.
  return [...masked].slice(0, MAX_NOTIFICATION_ERROR_LENGTH).join('') || NO_DETAILS
}
