/*
 * Draws a simple chat page from its props: the list of agents, the messages with their execution
 * steps, and a text box. Messages and tabs belong to the parent, and user actions go back through
 * optional callbacks, so the page also works where some are missing. The draft and the chosen
 * language are what it holds itself. The tab `default` has no close button.
 */
import { Plus, Send, Square, X } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { stripAgentMarkers } from '#shared/utils/agent-markers.ts'
import type { ChatWindowProps } from './components/ChatWindow/chat-window-props.ts'
import { IconButton } from './components/ui/IconButton.tsx'
import { Segmented } from './components/ui/Segmented.tsx'
import { sendPageEvent } from './state/page-events.ts'
import { useKeptState } from './state/use-kept-state.ts'
import { getLanguage, storeLanguage } from './text/language.ts'
import { UserNameForm } from './UserNameForm.tsx'
import './plain-chat-window.css'

const LANGUAGES = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: 'English' },
] as const

/** Stands for the chat window, which is being built: the agents, the conversation and a text box, all of them plain. */
export function PlainChatWindow(props: ChatWindowProps) {
  // History counts as loaded unless the parent says otherwise. While it is still loading, an empty
  // list doesn't bring up the welcome, which would otherwise flash before the messages arrive.
  const { messages, tabs = [], activeTabId = '', isLoading, isLocked, isHistoryLoaded = true } = props
  // The key contains the tab, so each agent has its own draft and switching tabs switches the text
  // in the box.
  const [draft, setDraft] = useKeptState(`draft:${activeTabId}`, '')
  // The function itself is passed, so the stored language is read for the first state and not at
  // each render. Later changes come through `setLanguage`.
  const [language, setLanguage] = useState(getLanguage)
  // Marks an empty element after the last message, which is what gets scrolled into view.
  const end = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new text is scrolled to.
  useEffect(() => {
    // Runs after the first drawing and whenever `messages` is another array. A message changed
    // within the same array would not trigger it.
    end.current?.scrollIntoView()
  }, [messages])

  const send = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Trimming just decides whether there is anything to send. The text goes out as typed, with
    // its spaces and line ends.
    if (!draft.trim()) return
    props.onSendMessage?.(draft)
    // Undefined drops the kept draft, so the box returns to its default, the empty string.
    setDraft(undefined)
  }

  return (
    <div className="plain-chat-window">
      <nav aria-label="智能体">
        {tabs.map(({ id, title }) => (
          <div className="row" key={id}>
            <button
              type="button"
              className="grow truncate"
              aria-current={id === activeTabId}
              onClick={() => props.onTabClick?.(id)}
            >
              {title}
            </button>
            {id !== 'default' && (
              <IconButton icon={X} small label={`关闭 ${title}`} onClick={() => props.onTabClose?.(id)} />
            )}
          </div>
        ))}
        <IconButton icon={Plus} label="新建智能体" onClick={() => props.onTabCreate?.()} />
      </nav>
      <main>
        <div className="plain-conversation" role="log">
          {messages.length === 0 && isHistoryLoaded && !props.suppressWelcome && (
            <section className="plain-welcome">
              <h1>Korvane</h1>
              <Segmented
                label={language === 'en' ? 'Language' : '界面语言'}
                options={LANGUAGES}
                value={language}
                onChange={(chosen) => {
                  // Store first, then announce: listeners such as `applyStoredAppearance` in
                  // App.tsx read the language again when the event comes and would otherwise find
                  // the old one. `setLanguage` redraws the texts of this component.
                  storeLanguage(chosen)
                  setLanguage(chosen)
                  sendPageEvent('korvane-lang-change')
                }}
              />
              <UserNameForm language={language} />
            </section>
          )}
          {messages.map(({ id, role, content, executionSteps = [] }) => (
            <article key={id} className={role === 'user' ? 'card' : ''} data-role={role}>
              {stripAgentMarkers(content)}
              {executionSteps.map((step) => (
                <p className="meta" key={step.id}>
                  {step.toolName}: {step.status}
                </p>
              ))}
            </article>
          ))}
          <div ref={end} />
        </div>
        <form className="input" onSubmit={send}>
          <input
            aria-label="消息"
            autoComplete="off"
            value={draft}
            disabled={isLocked}
            onChange={(event) => setDraft(event.target.value)}
          />
          {isLoading && <IconButton icon={Square} label="停止" onClick={props.onStopGeneration} />}
          <IconButton icon={Send} label="发送" type="submit" />
        </form>
      </main>
    </div>
  )
}
