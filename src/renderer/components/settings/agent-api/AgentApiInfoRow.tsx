/*
 * Shows one labelled value in a row, with a button that hands it to onCopy. Children change only
 * what is seen: the button still passes on value itself, so a masked text can stand in the row
 * while the full one is copied. An empty value disables the button.
 */
import { Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import { AGENT_API_TEXTS } from './agent-api-texts.ts'

interface AgentApiInfoRowProps {
  label: string
  /** What is copied. */
  value: string
  onCopy: (value: string, label: string) => void
  /** What is shown, if not the value itself. */
  children?: ReactNode
  /** Stand around the copy button. */
  buttonBefore?: ReactNode
  buttonAfter?: ReactNode
}

export function AgentApiInfoRow({
  label,
  value,
  onCopy,
  children,
  buttonBefore,
  buttonAfter,
}: AgentApiInfoRowProps) {
  const texts = AGENT_API_TEXTS[useLanguage()]
  return (
    <div className="info-row">
      <dt>{label}</dt>
      <dd>{children ?? <code>{value}</code>}</dd>
      {buttonBefore}
      <IconButton
        icon={Copy}
        small
        label={texts.copy}
        disabled={!value}
        onClick={() => onCopy(value, label)}
      />
      {buttonAfter}
    </div>
  )
}
