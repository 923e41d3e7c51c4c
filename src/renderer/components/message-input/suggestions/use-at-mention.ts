/*
 * Offers attachments and recent files for the text behind an `@`. The mention at the caret decides
 * whether the list is open, and its query filters both kinds. A chosen attachment is written as
 * its token, while a chosen file goes to `addFileReference`, which has to attach it first.
 */
import { ApiClient } from '#renderer/client/api-client.ts'
import { formatAttachmentToken, type OrderedAttachment } from '#renderer/state/attachment-tokens.ts'
import { useLoaded } from '#renderer/state/use-loaded.ts'
import type { RecentFileRecord } from '#types/config.ts'
import { detectAtMentionQuery } from './mention-tokens.ts'
import { type SuggestionList, useSuggestionList } from './use-suggestion-list.ts'
import { type Writing, writeToken } from './writing.ts'

/** An attachment of the message, or a file that the agent worked on lately. */
export type AtMentionItem =
  | { type: 'attachment'; attachment: OrderedAttachment; token: string }
  | { type: 'file'; file: RecentFileRecord }

const MAX_FILES = 30

interface AtMentionOptions {
  isBlocked: boolean
  agentTitles: readonly string[]
  attachments: readonly OrderedAttachment[]
  /** Attaches the file and writes its token over the range. */
  addFileReference: (path: string, name: string, start: number, end: number) => void
}

export function useAtMention(
  writing: Writing,
  { isBlocked, agentTitles, attachments, addFileReference }: AtMentionOptions,
): SuggestionList<AtMentionItem> {
  const { tabId, text, caret, isTyping } = writing
  // A click into an address must not make Enter attach a file.
  const mention =
    isBlocked || caret === undefined || !isTyping ? undefined : detectAtMentionQuery(text, caret, agentTitles)
  // A blank in the query closes the list, since the sentence has gone on.
  const isOpen = mention !== undefined && !/\s/.test(mention.query)
  const files = useLoaded(isOpen ? tabId : undefined, () => loadRecentFiles(tabId))

  const query = mention?.query ?? ''
  const wanted = query.toLowerCase()
  const includesQuery = (name: string) => name.toLowerCase().includes(wanted)
  // Tokens are made before filtering, so the second attachment keeps its number when the first is
  // hidden. Attached files are left out of the recent ones by path. The limit comes last: a match
  // far down the list still shows if fewer than 30 precede it.
  const items: AtMentionItem[] = [
    ...attachments
      .map((attachment, position) => ({
        type: 'attachment' as const,
        attachment,
        token: formatAttachmentToken(attachment, position),
      }))
      .filter(({ attachment, token }) => includesQuery(attachment.name) || includesQuery(token)),
    ...(files ?? [])
      .filter(({ fileName }) => includesQuery(fileName))
      .filter(({ filePath }) => attachments.every(({ path }) => path !== filePath))
      .slice(0, MAX_FILES)
      .map((file) => ({ type: 'file' as const, file })),
  ]
  return useSuggestionList({
    subject: isOpen ? mention.position : undefined,
    query,
    items,
    isLoading: !files,
    // The caret is known whenever there is a mention, so the text's length is only a fallback for
    // the type.
    onChoose(item) {
      if (!mention) return
      if (item.type === 'attachment') writeToken(writing, mention, item.token)
      else addFileReference(item.file.filePath, item.file.fileName, mention.position, caret ?? text.length)
    },
  })
}

/**
 * A failure answers an empty list instead of rejecting, so that the menu can say that nothing
 * matches rather than go on loading.
 */
async function loadRecentFiles(tabId: string): Promise<RecentFileRecord[]> {
  try {
    return (await ApiClient.getRecentFiles(tabId)).files ?? []
  } catch (error) {
    console.error('The recent files were not read:', error)
    return []
  }
}
