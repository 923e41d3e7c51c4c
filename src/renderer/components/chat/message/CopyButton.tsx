/*
 * Copies a message's text to the clipboard without its markers and shows for two seconds that it
 * worked. A click waits for the copy and, on success, sets a flag that swaps icon and label; an
 * effect clears it again.
 */
import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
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
  // A second click within that time sets the same value, so the effect doesn't run again and the
  // time isn't extended.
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
    <IconButton
      small
      icon={isCopied ? Check : Copy}
      label={isCopied ? copied : label}
      aria-label={label}
      onClick={copy}
    />
  )
}
