/*
 * Shows agents as rows of a `MentionMenu`. The list arrives from the caller with its items,
 * selection and query; this component only picks the texts for the language and gives the menu a
 * callback that turns an `AgentTab` into a row.
 */
import { describeAgentType } from '#renderer/components/icons/agent-type.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { Language } from '#renderer/text/language.ts'
import { MentionMenu } from './MentionMenu.tsx'
import type { SuggestionList } from './use-suggestion-list.ts'

const TEXTS = {
  zh: {
    title: '引用智能体',
    hint: '↑↓ 选择 · Enter 插入 · Esc 关闭',
    empty: '暂无匹配的智能体',
    advice: '输入 # 后可按智能体名称筛选',
  },
  en: {
    title: 'Reference agent',
    hint: '↑↓ Navigate · Enter Insert · Esc Close',
    empty: 'No matching agents',
    advice: 'Type after # to filter by agent name',
  },
}

interface AgentMentionSuggestionsProps {
  language: Language
  list: SuggestionList<AgentTab>
}

export function AgentMentionSuggestions({ language, list }: AgentMentionSuggestionsProps) {
  const describe = (tab: AgentTab) => {
    const { id, title } = tab
    const { label, Icon: icon } = describeAgentType(tab, language)
    // The query is trimmed because `useAgentMention` filters by the trimmed one: for `# dev` the
    // mark has to look for `dev`.
    return {
      key: id,
      icon: <Icon icon={icon} />,
      name: title,
      query: list.query.trim(),
      detail: label,
      tip: title,
    }
  }
  return <MentionMenu list={list} texts={TEXTS[language]} sign="#" describe={describe} />
}
