/*
 * Gives the mention lists a common look on top of `SuggestionMenu`. The caller describes an item
 * as icon, name and detail; `describeRow` turns that into the finished content of a row, with the
 * sought part of the name marked. A header stands above the rows, followed by a message when there
 * are none.
 */
import type { ReactNode } from 'react'
import { MarkedText } from './MarkedText.tsx'
import { SuggestionMenu, type SuggestionRow } from './SuggestionMenu.tsx'
import type { SuggestionList } from './use-suggestion-list.ts'

export interface MentionMenuTexts {
  title: string
  /** Tells the keys. */
  hint: string
  /**
   * Left out by lists that never report that they are loading.
   */
  loading?: string
  empty: string
  advice: string
}

interface MentionRow extends Omit<SuggestionRow, 'content'> {
  icon: ReactNode
  name: string
  /** What the user looks for in the name. */
  query?: string
  /** Behind the name. */
  tag?: string
  detail: string
}

interface MentionMenuProps<Item> {
  list: SuggestionList<Item>
  texts: MentionMenuTexts
  /** The character that opened the list. */
  sign: string
  describe: (item: Item) => MentionRow
}

/** What can be named in a message. */
export function MentionMenu<Item>({ list, texts, sign, describe }: MentionMenuProps<Item>) {
  const describeRow = (item: Item): SuggestionRow => {
    // Without a query the name stays unmarked. What remains in `row` (key, section and tip) goes
    // to `SuggestionMenu` as it is.
    const { icon, name, query = '', tag, detail, ...row } = describe(item)
    const content = (
      <>
        {icon}
        <span className="grow">
          <span className="name">
            <span className="truncate">
              <MarkedText text={name} query={query} />
            </span>
            {tag && <span className="badge">{tag}</span>}
          </span>
          {detail && <span className="meta truncate">{detail}</span>}
        </span>
        <kbd>{sign}</kbd>
      </>
    )
    return { ...row, content }
  }
  // The message depends on the items first: rows that are already there show even while others
  // load.
  return (
    <SuggestionMenu list={list} label={texts.title} describe={describeRow}>
      <header>
        {texts.title}
        <span className="meta">{texts.hint}</span>
      </header>
      {list.items.length === 0 && (
        <p className="none" role="status">
          {list.isLoading ? (
            texts.loading
          ) : (
            <>
              <strong>{texts.empty}</strong>
              {texts.advice}
            </>
          )}
        </p>
      )}
    </SuggestionMenu>
  )
}
