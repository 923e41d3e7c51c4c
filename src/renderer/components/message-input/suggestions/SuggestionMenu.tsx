/*
 * Renders a list of suggestions as a listbox and reports the pointer's actions back to it. The
 * caller's `describe` turns items into rows; the selection lives in the list, not here. The text
 * field keeps the focus, so the selected option is known by its index and id instead.
 */
import { Fragment, type ReactNode, useEffect, useRef } from 'react'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import type { SuggestionList } from './use-suggestion-list.ts'
import './suggestion-menu.css'

export interface SuggestionRow {
  key: string | number
  /** Its title stands above the first row of each section. */
  section?: string
  tip?: string
  content: ReactNode
}

interface SuggestionMenuProps<Item> {
  list: SuggestionList<Item>
  label: string
  /** What stands above the rows. */
  children?: ReactNode
  describe: (item: Item) => SuggestionRow
}

/** For the text field, which keeps the focus. */
export const SUGGESTION_MENU_ID = 'composer-suggestions'

/**
 * The third row, index 2, has the id `composer-suggestions-2`.
 */
export function getSuggestionId(index: number): string {
  return `${SUGGESTION_MENU_ID}-${index}`
}

export function SuggestionMenu<Item>({ list, label, children, describe }: SuggestionMenuProps<Item>) {
  const { items, selectedIndex } = list
  const menu = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another selection is scrolled to.
  useEffect(() => {
    // `nearest` scrolls no further than needed, and not at all when the row is in full view.
    menu.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
  }, [selectedIndex])

  // All rows are described before any is rendered, because a heading depends on the section of the
  // row before. Items of a section must therefore stand together: in the order A, B, A the title
  // of A would appear twice.
  const rows = items.map(describe)
  return (
    <div className="menu suggestion-menu">
      {children}
      <div ref={menu} role="listbox" id={SUGGESTION_MENU_ID} aria-label={label}>
        {rows.map(({ key, section, tip, content }, index) => {
          const row = (
            <button
              type="button"
              role="option"
              id={getSuggestionId(index)}
              className="row"
              tabIndex={-1}
              aria-selected={index === selectedIndex}
              onMouseMove={({ movementX, movementY }) => {
                // Rows also move beneath a pointer that rests.
                if (movementX || movementY) list.setSelectedIndex(index)
              }}
              onMouseDown={(event) => {
                // Pressing a button would otherwise take the focus from the text field. That is
                // also why the choice is made on press and not on click.
                event.preventDefault()
                list.choose(items[index]!)
              }}
            >
              {content}
            </button>
          )
          return (
            <Fragment key={key}>
              {section && section !== rows[index - 1]?.section && <h3>{section}</h3>}
              {tip ? (
                <Tooltip content={tip} delay={600}>
                  {row}
                </Tooltip>
              ) : (
                row
              )}
            </Fragment>
          )
        })}
      </div>
    </div>
  )
}
