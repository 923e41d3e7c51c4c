import { useRef } from 'react'
import { matchSlashCommands, type SlashCommand } from './slash-commands.ts'
import { type SuggestionList, useSuggestionList } from './use-suggestion-list.ts'
import type { Writing } from './writing.ts'

/** Milliseconds in which a second Enter belongs to the same press. */
const AFTER_PREFILL = 100
const AFTER_RUN = 200

interface SlashCommands extends SuggestionList<SlashCommand> {
  /** Enter has just chosen a command. */
  isBusy: () => boolean
}

/** The commands of a conversation, while the text is the start of a name. */
export function useSlashCommands(
  { text, apply }: Writing,
  isCustomerService: boolean,
  run: (name: string) => Promise<void>,
): SlashCommands {
  const isBusy = useRef(false)
  const commands = matchSlashCommands(text, isCustomerService)

  const choose = async ({ name, prefill }: SlashCommand, key?: string) => {
    const content = prefill ?? `/${name} `
    const isOnlyWritten = prefill !== undefined || key === 'Tab'
    isBusy.current = key === 'Enter'
    list.close()
    if (isOnlyWritten) apply({ content, caret: content.length })
    else await run(name)
    setTimeout(
      () => {
        isBusy.current = false
      },
      isOnlyWritten ? AFTER_PREFILL : AFTER_RUN,
    )
  }
  const list = useSuggestionList({
    subject: commands.length > 0 ? text : undefined,
    query: text,
    items: commands,
    onChoose: (command, key) => void choose(command, key),
  })
  return { ...list, isBusy: () => isBusy.current }
}
