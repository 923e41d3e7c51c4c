import { Maximize2, Minimize2 } from 'lucide-react'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import type { Language } from '#renderer/text/language.ts'

const TEXTS = {
  zh: { message: '消息', expand: '放大输入框', collapse: '还原输入框' },
  en: { message: 'Message', expand: 'Expand input', collapse: 'Collapse input' },
}

interface MessageComposerBoxProps extends ComponentProps<'textarea'> {
  language: Language
  /** The agent that is written to. */
  tabId: string
  /** What stands above the text. */
  attachments?: ReactNode
  /** What lies beneath the text. */
  highlights?: ReactNode
  /** The controls below it. */
  controls: ReactNode
}

export function MessageComposerBox({
  language,
  tabId,
  attachments,
  highlights,
  controls,
  ...field
}: MessageComposerBoxProps) {
  const texts = TEXTS[language]
  const [isExpanded, setIsExpanded] = useState(false)
  return (
    <div className={`composer ${isExpanded ? 'expanded' : ''}`}>
      {attachments}
      <IconButton
        small
        className="expand"
        icon={isExpanded ? Minimize2 : Maximize2}
        label={isExpanded ? texts.collapse : texts.expand}
        // Whoever writes goes on writing.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => setIsExpanded(!isExpanded)}
      />
      {/* In one field, the browser's undo would mix up the texts of several agents. */}
      <div key={tabId} className="text">
        {highlights}
        <textarea
          {...field}
          rows={1}
          aria-label={texts.message}
          data-shortcut-scope="composer"
          data-shortcut-owner="composer"
        />
      </div>
      <div className="bar">{controls}</div>
    </div>
  )
}
