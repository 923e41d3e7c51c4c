/*
 * Checks which conversations a prune drops and when one counts as loaded, with a single message
 * standing for any conversation.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { TabMessageCache } from './tab-message-cache.ts'

const message: ChatMessage = { id: 'm', role: 'user', content: '', timestamp: 1 }

test('the active tab, generating ones and the two used last keep their conversations', () => {
  const cache = new TabMessageCache()
  for (const tabId of ['generating', 'a', 'b', 'c', 'd']) cache.replace(tabId, [message])
  // Neither counts as a use.
  cache.replace('a', [], true, false)
  cache.update('a', () => [message], { touch: false })
  expect(cache.prune('d', ['generating'])).toEqual(['a'])
  cache.touch('b')
  cache.replace('e', [])
  // From oldest to latest use the order is now generating, c, d, b, e; unprotected, 'generating'
  // goes too.
  expect(cache.prune('e')).toEqual(['generating', 'c'])
  expect(cache.size).toBe(3)
})

test('a conversation that only events have made isn’t loaded', () => {
  const cache = new TabMessageCache()
  expect(cache.update('a', (messages) => [...messages, message])).toEqual([message])
  // An update keeps the former loaded state, which is false for a tab without an entry.
  expect(cache.isLoaded('a')).toBe(false)
  cache.replace('a', [])
  cache.update('a', () => [message])
  expect(cache.get('a')).toMatchObject({ loaded: true, messages: [message] })
})
