/*
 * Compares the props of a bubble before and after a change and tells whether both would draw the
 * same. Props outside the message are compared by identity first, then the message's own fields,
 * its uploads and its tool steps, so a new record with equal contents still counts as the same.
 */
import { isSameToolStep } from '#renderer/components/InlineToolCard/tool-step.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { MessageBubbleProps } from './message-bubble-props.ts'

const PROPS = [
  'agentName',
  'userName',
  'onDeleteRound',
  'showUserDeleteAction',
  'fileChanges',
  'activeTabId',
] as const satisfies (keyof MessageBubbleProps)[]

/**
 * The type check rejects unknown names but not omissions: a change in a field missing here goes
 * unnoticed.
 */
const FIELDS = [
  'id',
  'content',
  'streamRevealVersion',
  'streamRevealContent',
  'role',
  'roundN',
  'isStreaming',
  'totalDuration',
  'sentAt',
  'modelId',
  'cacheHitRate',
] as const satisfies (keyof ChatMessage)[]

/** Whether a message looks as it did. A history that is read again comes in new records. */
export function isSameMessageBubble(before: MessageBubbleProps, after: MessageBubbleProps): boolean {
  if (PROPS.some((name) => before[name] !== after[name])) return false
  const [old, current] = [before.message, after.message]
  if (old === current) return true
  // Missing steps equal an empty list, but missing uploads don't: undefined is not 0.
  return (
    FIELDS.every((name) => old[name] === current[name]) &&
    old.uploadedImages?.length === current.uploadedImages?.length &&
    old.uploadedFiles?.length === current.uploadedFiles?.length &&
    hasSameSteps(old.executionSteps ?? [], current.executionSteps ?? [])
  )
}

function hasSameSteps(old: ExecutionStep[], current: ExecutionStep[]): boolean {
  return old.length === current.length && old.every((step, index) => isSameToolStep(step, current[index]))
}
