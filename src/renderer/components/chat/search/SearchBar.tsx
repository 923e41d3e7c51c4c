/*
 * Shows a search bar over the conversation and steps through the matches. The outer component
 * stays mounted to handle the command and remember the earlier focus, while the inner one exists
 * only while the bar is open and holds the query. Typing changes the query, `useTextSearch` turns
 * it into a match count and position, and the keys and buttons move between matches.
 */
import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useRef, useState } from 'react'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { useCommandHandler, useShortcutLayer } from '#renderer/shortcuts/use-shortcuts.ts'
import type { ChatAutoScroll } from '../scroll/use-chat-auto-scroll.ts'
import { useTextSearch } from './use-text-search.ts'
import './search-bar.css'

interface SearchBarProps {
  autoScroll: ChatAutoScroll
  activeTabId: string
}

/** Finds text in the conversation. The command `chat.find` opens it. */
export function SearchBar(props: SearchBarProps) {
  const [isOpen, setIsOpen] = useState(false)
  const input = useRef<HTMLInputElement>(null)
  const focusedBefore = useRef<Element>(null)
  useCommandHandler('chat.find', {
    execute() {
      // Only on opening: when the command comes again, the focus may already be in the bar itself.
      if (!isOpen) focusedBefore.current = document.activeElement
      setIsOpen(true)
      // While the bar is closed there is no input yet, and `autoFocus` does this instead.
      input.current?.focus()
      input.current?.select()
    },
  })
  const close = () => {
    // Focus goes back only if the bar still has it, so closing doesn't pull the user out of
    // another field.
    const hasFocus = document.activeElement?.closest('.search-bar-container')
    if (hasFocus && focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus()
    setIsOpen(false)
  }
  // Closing unmounts the inner bar, so the next opening starts with an empty query.
  return isOpen && <OpenSearchBar {...props} inputRef={input} onClose={close} />
}

interface OpenSearchBarProps extends SearchBarProps {
  inputRef: RefObject<HTMLInputElement | null>
  onClose: () => void
}

function OpenSearchBar({ autoScroll, activeTabId, inputRef, onClose }: OpenSearchBarProps) {
  const [query, setQuery] = useState('')
  const { matchCount, index, move } = useTextSearch(autoScroll, activeTabId, query)
  // Without a match, the result isn't final while older messages are still being drawn.
  const isSearching = matchCount === 0 && autoScroll.isLoadingMore
  useShortcutLayer(true, {
    id: 'chat-search',
    type: 'transient',
    scope: 'chat',
    blocksLowerScopes: false,
    dismiss: onClose,
  })
  const moveByKey = (event: KeyboardEvent) => {
    // During composition, Enter confirms the input method's text and must not move to another
    // match.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    event.stopPropagation()
    move(event.shiftKey ? -1 : 1)
  }
  return (
    <search className="search-bar-container">
      <input
        ref={inputRef}
        // biome-ignore lint/a11y/noAutofocus: the bar is opened to type into it.
        autoFocus
        placeholder="搜索..."
        aria-label="搜索..."
        spellCheck={false}
        data-shortcut-owner="chatSearch"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={moveByKey}
      />
      <output className="meta num">{query && (isSearching ? '…' : `${index + 1}/${matchCount}`)}</output>
      <IconButton
        icon={ChevronUp}
        small
        label="上一个 (Shift+Enter)"
        disabled={matchCount === 0}
        onClick={() => move(-1)}
      />
      <IconButton
        icon={ChevronDown}
        small
        label="下一个 (Enter)"
        disabled={matchCount === 0}
        onClick={() => move(1)}
      />
      <IconButton icon={X} small label="关闭 (Esc)" onClick={onClose} />
    </search>
  )
}
