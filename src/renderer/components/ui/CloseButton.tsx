/*
 * Draws a button with only an icon, whose accessible name is the given `label` or else the word
 * for closing in the current language.
 */
import { X } from 'lucide-react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'

export function CloseButton({ onClick, label }: { onClick: () => void; label?: string }) {
  const language = useLanguage()
  return (
    <button
      type="button"
      className="icon-btn"
      aria-label={label ?? (language === 'zh' ? '关闭' : 'Close')}
      onClick={onClick}
    >
      <Icon icon={X} />
    </button>
  )
}
