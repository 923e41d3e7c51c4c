/*
 * Builds up, closes and numbers the messages of one conversation without altering the list passed
 * in. Text or steps, whichever come first, create the answer under its message id, and later ones
 * with that id are merged into it. It streams until a closing event, a general end or a
 * cancellation clears the mark. Changes to existing messages all go through one helper, which
 * takes a test for the messages meant and a function that answers the changed copy.
 */
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { ExecutionStepUpdate, StreamEvent } from '#types/stream-event.ts'
import { mergeExecutionSteps } from './execution-steps.ts'

// What host events make of a conversation. A function that changes nothing answers the list that it was given, and
// messages and steps that stay as they are keep their objects: only what is new is drawn again.

/** A piece of an answer. `streamReveal` when the pacer releases it at its pace. */
export interface StreamChunk extends StreamEvent {
  streamReveal?: boolean
}

/**
 * Spread after a message, the explicit undefined values override its old marks; leaving the fields
 * out would let those survive.
 */
const NO_REVEAL = { streamRevealVersion: undefined, streamRevealContent: undefined }

/**
 * `map` makes a new array even when nothing matches, hence the check beforehand. The change must
 * answer a new object for each message that is meant, and the test should refuse those that
 * already are as wanted.
 */
function changeMessages(
  messages: ChatMessage[],
  isMeant: (message: ChatMessage) => boolean,
  change: (message: ChatMessage) => ChatMessage,
): ChatMessage[] {
  if (!messages.some(isMeant)) return messages
  return messages.map((message) => (isMeant(message) ? change(message) : message))
}

const hasId = (id: string) => (message: ChatMessage) => message.id === id

/**
 * The first piece creates the answer at the end of the list, later ones are added to its text.
 * Pieces carry no position, so they must come in order and once each: `Hel` and `lo` make `Hello`.
 */
export function appendStreamChunk(messages: ChatMessage[], chunk: StreamChunk): ChatMessage[] {
  const { messageId, content, roundN, streamReveal, isSubAgentResult, subAgentTask } = chunk
  if (!messages.some(hasId(messageId))) {
    const answer: ChatMessage = {
      id: messageId,
      role: 'assistant',
      content,
      timestamp: Date.now(),
      roundN,
      isStreaming: true,
      ...(streamReveal && { streamRevealVersion: 1, streamRevealContent: content }),
      isSubAgentResult: isSubAgentResult === true,
      subAgentTask,
      executionSteps: [],
    }
    return [...messages, answer]
  }
  // Round 0 counts as none here and keeps the known number. A paced piece raises the version, so
  // even two equal pieces in a row can be told apart; an unpaced one leaves the count and clears
  // the piece.
  return changeMessages(messages, hasId(messageId), (message) => ({
    ...message,
    content: message.content + content,
    roundN: roundN || message.roundN,
    streamRevealVersion: streamReveal ? (message.streamRevealVersion ?? 0) + 1 : message.streamRevealVersion,
    streamRevealContent: streamReveal ? content : undefined,
  }))
}

/** Steps may come before the first text. */
export function applyExecutionStepUpdate(
  messages: ChatMessage[],
  { messageId, executionSteps, roundN }: Omit<ExecutionStepUpdate, 'sessionId'>,
): ChatMessage[] {
  const current = messages.find(hasId(messageId))
  if (!current) {
    const answer: ChatMessage = {
      id: messageId,
      role: 'assistant',
      content: '',
      timestamp: Date.now(),
      roundN,
      isStreaming: true,
      executionSteps,
    }
    return [...messages, answer]
  }
  // Answers the current array itself when all steps look as before, which is what the identity
  // check below relies on.
  const steps = mergeExecutionSteps(current.executionSteps, executionSteps)
  const round = roundN ?? current.roundN
  // Leftover reveal marks count as a change too, because a step update has to clear them even if
  // its steps are old.
  const isUnchanged =
    steps === current.executionSteps &&
    round === current.roundN &&
    current.streamRevealVersion === undefined &&
    current.streamRevealContent === undefined
  if (isUnchanged) return messages
  return changeMessages(messages, hasId(messageId), (message) => ({
    ...message,
    executionSteps: steps,
    roundN: round,
    ...NO_REVEAL,
  }))
}

/** A stop closes whatever still streams: its closing event comes under an id of its own. */
export function finishStreamingMessage(messages: ChatMessage[], event: StreamEvent): ChatMessage[] {
  const { messageId, executionSteps, totalDuration, sentAt, modelId, cacheHitRate, roundN } = event
  // With an unknown id several messages may be closed at once, and each gets the facts of the
  // event.
  const isMeant = messages.some(hasId(messageId))
    ? hasId(messageId)
    : (message: ChatMessage) => message.isStreaming === true
  // Steps and round fall back to what the message has. Duration, sending time, model and cache
  // rate are taken from the event as they are, so a missing one clears the old value.
  return changeMessages(messages, isMeant, (message) => ({
    ...message,
    executionSteps: mergeExecutionSteps(message.executionSteps, executionSteps) ?? message.executionSteps,
    totalDuration,
    sentAt,
    modelId,
    cacheHitRate,
    roundN: roundN || message.roundN,
    isStreaming: false,
    ...NO_REVEAL,
  }))
}

/**
 * Closes without an event: steps, round and the other facts stay, even a step that is still marked
 * as running. Cancelling differs in that it fails such steps.
 */
export function endStreamingMessages(messages: ChatMessage[]): ChatMessage[] {
  return changeMessages(
    messages,
    (message) => message.isStreaming === true,
    (message) => ({ ...message, isStreaming: false, ...NO_REVEAL }),
  )
}

export function cancelRunningMessages(messages: ChatMessage[]): ChatMessage[] {
  // A running step is enough, since a message may hold one without being marked as streaming.
  const isRunning = ({ isStreaming, executionSteps }: ChatMessage) =>
    isStreaming === true || executionSteps?.some(({ status }) => status === 'running') === true
  return changeMessages(messages, isRunning, (message) => ({
    ...message,
    isStreaming: false,
    ...NO_REVEAL,
    executionSteps: message.executionSteps?.map((step) =>
      step.status === 'running' ? { ...step, status: 'error', error: '执行已取消' } : step,
    ),
  }))
}

/** The host numbers a user's message once it is saved. */
export function applyUserRoundNumber(
  messages: ChatMessage[],
  { messageId, roundN }: Pick<StreamEvent, 'messageId' | 'roundN'>,
): ChatMessage[] {
  // Comparing the number as well makes a repeated event answer the same list.
  const isMeant = (message: ChatMessage) =>
    message.id === messageId && message.role === 'user' && message.roundN !== roundN
  return changeMessages(messages, isMeant, (message) => ({ ...message, roundN }))
}

export function countUserMessages(messages: readonly { role: string }[]): number {
  return messages.filter(({ role }) => role === 'user').length
}

/** The rounds whose question has an answer, be it only steps. */
export function getAnsweredRounds(messages: ChatMessage[]): Set<number> {
  // Text of blanks alone is no answer, but a single step is, whatever its status.
  const answers = messages.filter(
    ({ role, content, executionSteps }) =>
      role === 'assistant' && (content.trim() !== '' || !!executionSteps?.length),
  )
  // Answers without a number are left out, and several of one round count once.
  return new Set(answers.flatMap(({ roundN }) => (typeof roundN === 'number' ? [roundN] : [])))
}
