import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { copyText } from '#renderer/text/copy-text.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { stripContentMarkers } from './content-segment.ts'

const COPIED = { zh: '已复制', en: 'Copied' }
const COPIED_DURATION = 2000

interface CopyButtonProps {
  label: string
  /** With its markers; they aren't copied. */
  text: string
}

export function CopyButton({ label, text }: CopyButtonProps) {
  const copied = COPIED[useLanguage()]
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setIsCopied(false), COPIED_DURATION)
    return () => clearTimeout(timer)
  }, [isCopied])

  const copy = async () => {
    if (await copyText(stripContentMarkers(text))) setIsCopied(true)
    else console.error('复制失败:', label)
  }
  return (
    <Tooltip content={isCopied ? copied : label}>
      <button type="button" className="icon-btn sm" aria-label={label} onClick={copy}>
        <Icon icon={isCopied ? Check : Copy} small />
      </button>
    </Tooltip>
  )
}
