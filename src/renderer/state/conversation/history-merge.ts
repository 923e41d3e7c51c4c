import type { ChatMessage } from '#renderer/state/chat-message.ts'

/** How far apart page and host may have dated the same message. */
const SAVING_TIME = 5000

/** Questions and answers of one round bear the same number. */
function getRoundKey({ role, roundN }: ChatMessage): string | undefined {
  return role !== 'system' && typeof roundN === 'number' ? `${role}:${roundN}` : undefined
}

const isSameRound = (loaded: ChatMessage, live: ChatMessage) =>
  getRoundKey(live) !== undefined && getRoundKey(loaded) === getRoundKey(live)
const isSameText = (loaded: ChatMessage, live: ChatMessage) =>
  loaded.role === live.role && loaded.content === live.content

/** What makes a loaded line and a live message the same, the surest sign first. */
const SIGNS: ((loaded: ChatMessage, live: ChatMessage) => boolean)[] = [
  (loaded, live) => loaded.id === live.id,
  (loaded, live) => isSameRound(loaded, live) && isSameText(loaded, live),
  // The page never learns some numbers. A text that the user repeats later is another message.
  (loaded, live) =>
    live.roundN === undefined &&
    isSameText(loaded, live) &&
    Math.abs(loaded.timestamp - live.timestamp) <= SAVING_TIME,
  isSameRound,
]

/** The loaded history with all that the page knows better: answers that still stream, attachments, new messages. */
export function mergeHistoryWithLive(loaded: ChatMessage[], live: ChatMessage[]): ChatMessage[] {
  if (live.length === 0) return loaded
  // A round can hold several answers, so each live message stands for one line only.
  const liveByLine = new Map<ChatMessage, ChatMessage>()
  const unmatched = new Set(live)
  for (const isSame of SIGNS) {
    for (const message of unmatched) {
      const line = loaded.find((line) => !liveByLine.has(line) && isSame(line, message))
      if (!line) continue
      liveByLine.set(line, message)
      unmatched.delete(message)
    }
  }

  const merged = loaded.map((line) => {
    const message = liveByLine.get(line)
    return message ? mergeHistoryMessage(line, message) : line
  })
  const loadedRounds = new Set(loaded.map(getRoundKey))
  const added = [...unmatched].filter((message) => {
    const round = getRoundKey(message)
    // The history has the final answer of a round; what was tried before isn't in it.
    return message.isStreaming || round === undefined || !loadedRounds.has(round)
  })
  // The history only goes back so far.
  const firstRound = loaded[0]?.roundN ?? 0
  const isOlder = ({ roundN = firstRound }: ChatMessage) => roundN < firstRound
  return [...added.filter(isOlder), ...merged, ...added.filter((message) => !isOlder(message))]
}

function mergeHistoryMessage(loaded: ChatMessage, live: ChatMessage): ChatMessage {
  // A page that was opened in the midst of an answer lacks its beginning.
  const isCutOff = loaded.isStreaming && loaded.content.length > live.content.length
  return {
    ...loaded,
    ...live,
    content: isCutOff ? loaded.content : live.content,
    timestamp: loaded.timestamp,
    roundN: live.roundN ?? loaded.roundN,
    totalDuration: live.totalDuration ?? loaded.totalDuration,
    sentAt: live.sentAt ?? loaded.sentAt,
    modelId: live.modelId ?? loaded.modelId,
    cacheHitRate: live.cacheHitRate ?? loaded.cacheHitRate,
    executionSteps: live.executionSteps?.length ? live.executionSteps : loaded.executionSteps,
  }
}
