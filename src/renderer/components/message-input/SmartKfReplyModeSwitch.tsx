/*
 * Lets the user switch between the two reply modes, each with a tooltip that explains it. It keeps
 * no state: the parent passes the mode and learns of a choice through onChange.
 */
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { Segmented } from '#renderer/components/ui/Segmented.tsx'
import type { Language } from '#renderer/text/language.ts'
import type { TabReplyMode } from '#types/config.ts'

/**
 * Each mode has a pair of short name and explanation. `as const` keeps the pairs as tuples, so
 * both parts are known to exist when toOption takes them apart.
 */
const TEXTS = {
  zh: {
    label: '回复方式',
    agent: ['Agent', '通过 Agent 回复：输入问题后 Agent 自动回答并回复客户'],
    direct: ['人工', '直接回复：输入内容直接发送给客户（人工回复）'],
  },
  en: {
    label: 'Reply mode',
    agent: ['Agent', 'Reply via Agent: Agent answers and replies to customer'],
    direct: ['Manual', 'Direct reply: Send message directly to customer (manual)'],
  },
} as const

interface SmartKfReplyModeSwitchProps {
  language: Language
  mode: TabReplyMode
  onChange: (mode: TabReplyMode) => void
}

/** Whether the agent answers the customer, or the user does. */
export function SmartKfReplyModeSwitch({ language, mode, onChange }: SmartKfReplyModeSwitchProps) {
  const texts = TEXTS[language]
  // Looks the texts up by the mode itself, so the modes' values and the keys in TEXTS must stay
  // the same.
  const toOption = (value: TabReplyMode) => {
    const [name, explanation] = texts[value]
    const label = (
      <Tooltip content={explanation}>
        <span>{name}</span>
      </Tooltip>
    )
    return { value, label }
  }
  return (
    <Segmented
      label={texts.label}
      options={[toOption('agent'), toOption('direct')]}
      value={mode}
      onChange={onChange}
    />
  )
}
