import { useMemo } from 'react'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { useSameList } from '#renderer/state/use-same-list.ts'
import { collectFileChanges, extractFileChangesFromMessages } from '#shared/file-change-summary.ts'
import type { FileChange } from '#types/file-change.ts'

/** One record for each file that the conversation has changed. */
export function useCollectedFileChanges(messages: ChatMessage[]): FileChange[] {
  const changes = useSameList(useMemo(() => extractFileChangesFromMessages(messages), [messages]))
  // biome-ignore lint/correctness/useExhaustiveDependencies: text that streams in changes no file.
  return useSameList(useMemo(() => collectFileChanges(messages), [changes]))
}
