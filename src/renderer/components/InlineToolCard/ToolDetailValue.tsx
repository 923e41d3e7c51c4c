/*
 * Shows a value of a tool call as preformatted text, cut to its first 12,000 characters with a
 * note of the full length when it is longer.
 */
import { memo } from 'react'
import type { Language } from '#renderer/text/language.ts'

const TOOL_DETAIL_MAX_CHARS = 12_000

const NOTES: Record<Language, (limit: string, total: string) => string> = {
  zh: (limit, total) => `内容较长，仅显示前 ${limit} 字符，共 ${total} 字符。`,
  en: (limit, total) => `Large content truncated to the first ${limit} characters of ${total}.`,
}

interface ToolDetailValueProps {
  value: unknown
  lang: Language
}

export const ToolDetailValue = memo(function ToolDetailValue({ value, lang }: ToolDetailValueProps) {
  const text = formatValue(value)
  const isLong = text.length > TOOL_DETAIL_MAX_CHARS
  return (
    <>
      <pre>{isLong ? `${text.slice(0, TOOL_DETAIL_MAX_CHARS)}\n…` : text}</pre>
      {isLong && (
        <div className="meta">
          {NOTES[lang](TOOL_DETAIL_MAX_CHARS.toLocaleString(), text.length.toLocaleString())}
        </div>
      )}
    </>
  )
})

function formatValue(value: unknown): string {
  if (typeof value === 'string') return value
  try {
    // JSON.stringify returns undefined for undefined or a function, hence the fallback. It throws
    // on circular references and on a BigInt, which the catch turns into plain text.
    return JSON.stringify(value, null, 2) ?? String(value)
  } catch {
    return String(value)
  }
}
