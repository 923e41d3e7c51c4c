/*
 * Shows skills as rows of a `MentionMenu`. The list brings the filtered items and the query; the
 * callback here only maps a skill to a row, with its name as the key.
 */
import { SkillGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import type { Language } from '#renderer/text/language.ts'
import { MentionMenu } from './MentionMenu.tsx'
import type { SkillItem } from './use-skill-mention.ts'
import type { SuggestionList } from './use-suggestion-list.ts'

const TEXTS = {
  zh: {
    title: '引用 Skill',
    hint: '↑↓ 选择 · Enter 插入 · Esc 关闭',
    loading: '加载已安装 Skill…',
    empty: '暂无匹配的 Skill',
    advice: '输入 $ 后可按名称和描述筛选',
    installed: '已安装 Skill',
  },
  en: {
    title: 'Reference Skill',
    hint: '↑↓ Navigate · Enter Insert · Esc Close',
    loading: 'Loading installed Skills...',
    empty: 'No matching Skills',
    advice: 'Type after $ to filter by name and description',
    installed: 'Installed Skill',
  },
}

interface SkillMentionSuggestionsProps {
  language: Language
  list: SuggestionList<SkillItem>
}

export function SkillMentionSuggestions({ language, list }: SkillMentionSuggestionsProps) {
  const texts = TEXTS[language]
  // A skill may be found by its description alone, and then no part of its name is marked. With an
  // empty description the second line says that it is installed, and the tip repeats the name.
  const describe = ({ name, description }: SkillItem) => ({
    key: name,
    icon: <Icon icon={SkillGlyph} />,
    name,
    query: list.query,
    detail: description || texts.installed,
    tip: description || name,
  })
  return <MentionMenu list={list} texts={texts} sign="$" describe={describe} />
}
