import type { Language } from '#renderer/text/language.ts'
import { SIDEBAR_TEXTS } from './sidebar-texts.ts'

interface RowSignsProps {
  lang: Language
  isRunning: boolean
  /** A finished task hasn't been looked at. */
  isDone: boolean
}

/** What an agent, or any agent of a group, is up to. */
export function RowSigns({ lang, isRunning, isDone }: RowSignsProps) {
  const texts = SIDEBAR_TEXTS[lang]
  return (
    <>
      {isRunning && <i className="spinner" role="img" aria-label={texts.running} />}
      {isDone && <i className="dot" role="status" aria-label={texts.done} title={texts.done} />}
    </>
  )
}
