export type HintLanguage = 'zh' | 'en'

/** A phrase's position is its meaning in both languages. */
export const RETRY_HINTS: Readonly<Record<HintLanguage, readonly string[]>> = {
  zh: ['任务努力执行中', '任务持续推进中', '任务全力处理中', '任务加紧执行中', '任务竭力完成中'],
  en: ['Working hard on it', 'Pushing through', 'Trying my best', 'Persisting', 'Giving it another shot'],
}

export function getRetryHint(retryCount: number, language: HintLanguage = 'zh'): string {
  const hints = RETRY_HINTS[language]
  const position = Math.min(Math.max(retryCount - 1, 0), hints.length - 1)
  return hints[position]!
}

/** Puts a retry phrase into the wanted language; any other text comes back unchanged. */
export function localizeRetryHint(text: string, language: HintLanguage): string {
  const hints = [RETRY_HINTS.zh, RETRY_HINTS.en].find((candidates) => candidates.includes(text))
  return hints ? RETRY_HINTS[language][hints.indexOf(text)]! : text
}
