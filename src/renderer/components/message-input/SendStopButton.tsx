/*
 * Shows one button whose meaning follows from two facts: whether an answer is running and whether
 * there is text. chooseAction turns them into icon, label, shortcut, state and handler, and
 * SendStopButton only draws the result, so the parts can't disagree.
 */
import { ArrowUp, CornerRightUp, Square } from 'lucide-react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import type { ShortcutPresentation } from '#renderer/shortcuts/command-handler.ts'
import type { Language } from '#renderer/text/language.ts'

const TEXTS = {
  zh: { send: '发送消息', supplement: '停止当前任务并补充发送', stop: '停止生成' },
  en: { send: 'Send', supplement: 'Stop current and send', stop: 'Stop' },
}

interface SendStopButtonProps {
  language: Language
  text: string
  /**
   * Concerns sending. Stopping has its own flag, so an answer can still be stopped while sending
   * is blocked, as during an upload.
   */
  disabled: boolean
  disableStop: boolean
  isGenerating: boolean
  /** The keys of `chat.stop`. */
  stopShortcut?: ShortcutPresentation
  onSend: () => void
  onStop: () => void
  onSendSupplement: () => void
}

/** Sends. While an answer runs it adds to that what is typed, or stops it. */
export function SendStopButton(props: SendStopButtonProps) {
  // `shortcut` is undefined for both sending actions, and the tooltip then shows the label alone.
  const { icon, label, shortcut, disabled, onClick } = chooseAction(props)
  return (
    <Tooltip content={shortcut ? `${label}  ${shortcut.label}` : label}>
      <button
        type="button"
        className="send"
        aria-label={label}
        aria-keyshortcuts={shortcut?.ariaKeyShortcuts}
        disabled={disabled}
        // Whoever writes goes on writing.
        onMouseDown={(event) => event.preventDefault()}
        onClick={onClick}
      >
        <Icon icon={icon} />
      </button>
    </Tooltip>
  )
}

function chooseAction({
  language,
  text,
  disabled,
  disableStop,
  stopShortcut,
  ...props
}: SendStopButtonProps) {
  const texts = TEXTS[language]
  // Spaces and line breaks alone don't count, so with just those in the field a running answer
  // gets the stop button.
  const hasText = text.trim() !== ''
  if (!props.isGenerating) {
    return { icon: ArrowUp, label: texts.send, disabled: disabled || !hasText, onClick: props.onSend }
  }
  if (hasText) {
    // This action both stops and sends, so either flag blocks it.
    return {
      icon: CornerRightUp,
      label: texts.supplement,
      disabled: disabled || disableStop,
      onClick: props.onSendSupplement,
    }
  }
  return {
    icon: Square,
    label: texts.stop,
    shortcut: stopShortcut,
    disabled: disableStop,
    onClick: props.onStop,
  }
}
