import { X } from 'lucide-react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { getLanguage } from '#renderer/text/language.ts'

export function CloseButton({ onClick, label }: { onClick: () => void; label?: string }) {
  return (
    <button
      type="button"
      className="icon-btn"
      aria-label={label ?? (getLanguage() === 'zh' ? '关闭' : 'Close')}
      onClick={onClick}
    >
      <Icon icon={X} />
    </button>
  )
}
