/*
 * Greets the user in an empty conversation and offers a first question. Clicking it asks for the
 * text to be inserted into the message field through a page event, so this component needs no
 * reference to the composer.
 */
import { requestMessageInputInsert } from '#renderer/state/page-events.ts'
import { useLanguage } from '#renderer/text/use-language.ts'

const TEXTS = {
  zh: {
    welcome: '欢迎使用 Korvane',
    hello: (name: string) => `你好，${name}`,
    nobody: '主人。',
    introduction: '从一个问题开始，试着问我',
    question: '你可以帮我做什么？',
  },
  en: {
    welcome: 'Welcome to Korvane',
    hello: (name: string) => `Hello, ${name}`,
    nobody: 'there.',
    introduction: 'Start with a question, such as',
    question: 'What can you help me with?',
  },
}
/** Names that the user hasn't chosen. */
const DEFAULT_NAMES = ['', 'user', '我']

export function ChatWelcome({ userName }: { userName: string }) {
  const texts = TEXTS[useLanguage()]
  // Trimmed before the comparison, so " user " counts as the default and gives "Hello, there."
  const name = userName.trim()
  return (
    <section className="chat-welcome" aria-label={texts.welcome}>
      <h1>{texts.hello(DEFAULT_NAMES.includes(name) ? texts.nobody : name)}</h1>
      <p>
        {texts.introduction}{' '}
        <button type="button" onClick={() => requestMessageInputInsert(texts.question)}>
          “{texts.question}”
        </button>
      </p>
    </section>
  )
}
