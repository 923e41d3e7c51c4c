/*
 * Picks the one suggestion menu that stands by the message field. The lists are asked in a fixed
 * order and the first visible one wins; with none visible nothing is rendered.
 */
import type { Language } from '#renderer/text/language.ts'
import { AgentMentionSuggestions } from './AgentMentionSuggestions.tsx'
import { AtMentionSuggestions } from './AtMentionSuggestions.tsx'
import { SkillMentionSuggestions } from './SkillMentionSuggestions.tsx'
import { SlashCommandSuggestions } from './SlashCommandSuggestions.tsx'
import type { Suggestions } from './use-suggestions.ts'

interface MessageInputSuggestionsLayerProps {
  language: Language
  tabId: string
  suggestions: Suggestions
}

export function MessageInputSuggestionsLayer({
  language,
  tabId,
  suggestions,
}: MessageInputSuggestionsLayerProps) {
  // One menu at a time also keeps the element ids unique, since each menu uses the same
  // `SUGGESTION_MENU_ID` and numbers its rows from 0.
  const { agentMention, skillMention, atMention, slashCommands } = suggestions
  if (agentMention.isVisible) return <AgentMentionSuggestions language={language} list={agentMention} />
  if (skillMention.isVisible) return <SkillMentionSuggestions language={language} list={skillMention} />
  if (atMention.isVisible) return <AtMentionSuggestions language={language} tabId={tabId} list={atMention} />
  if (slashCommands.isVisible) return <SlashCommandSuggestions language={language} list={slashCommands} />
  return null
}
