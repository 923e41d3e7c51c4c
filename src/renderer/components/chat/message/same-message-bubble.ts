import { isSameToolStep } from '#renderer/components/InlineToolCard/tool-step.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { MessageBubbleProps } from './message-bubble-props.ts'

const PROPS = [
  'agentName',
  'userName',
  'onDeleteRound',
  'showUserDeleteAction',
  'fileChanges',
  'activeTabId',
] as const satisfies (keyof MessageBubbleProps)[]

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

/** Whether a message looks as it did. Each piece of an answer makes new records for the whole list. */
export function isSameMessageBubble(before: MessageBubbleProps, after: MessageBubbleProps): boolean {
  if (PROPS.some((name) => before[name] !== after[name])) return false
  const [old, current] = [before.message, after.message]
  if (old === current) return true
  return (
    FIELDS.every((name) => old[name] === current[name]) &&
    old.uploadedImages?.length === current.uploadedImages?.length &&
    old.uploadedFiles?.length === current.uploadedFiles?.length &&
    hasSameSteps(old, current)
  )
}

function hasSameSteps(
  { executionSteps: old = [] }: ChatMessage,
  { executionSteps: current = [] }: ChatMessage,
) {
  return old.length === current.length && old.every((step, index) => isSameToolStep(step, current[index]))
}
