/*
 * Shows slash commands directly in a `SuggestionMenu`, without the header, icons and marks of the
 * mention lists. A row holds the command as it is typed, slash included, and its description in
 * the current language.
 */
import type { Language } from '#renderer/text/language.ts'
import { SuggestionMenu } from './SuggestionMenu.tsx'
import type { SlashCommand } from './slash-commands.ts'
import type { SuggestionList } from './use-suggestion-list.ts'

const LABELS = { zh: '指令', en: 'Commands' }

interface SlashCommandSuggestionsProps {
  language: Language
  list: SuggestionList<SlashCommand>
}

export function SlashCommandSuggestions({ language, list }: SlashCommandSuggestionsProps) {
  return (
    <SuggestionMenu
      list={list}
      label={LABELS[language]}
      describe={({ name, description }) => ({
        key: name,
        content: (
          <>
            <code>/{name}</code>
            <span className="meta truncate">{description[language]}</span>
          </>
        ),
      })}
    />
  )
}
