import type { AssistantMessage, JsonObject, TranscriptMessage } from '#main/agent-loop/contract.ts'
import { createNoUsage } from '#main/agent-loop/no-usage.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { getCallId } from '#main/context/transcript.ts'
import { TOOL_MARKER_SOURCE } from '#shared/file-change-marker.ts'
import type { ExecutionStep } from '#types/execution-step.ts'

const TOOL_MARKER = new RegExp(TOOL_MARKER_SOURCE)

/** Turns saved messages back into the transcript that the live run had. */
export function convertSessionMessagesToAgentMessages(
  sessionMessages: readonly SessionMessage[],
  modelId: string,
): TranscriptMessage[] {
  return sessionMessages.flatMap((message): TranscriptMessage[] => {
    if (message.role === 'user') {
      return [{ role: 'user', content: [{ type: 'text', text: message.content }] }]
    }
    return message.role === 'assistant' ? restoreAssistantMessages(message, modelId) : []
  })
}

/**
 * The answer's text holds a marker for each tool call. Calls with only white space between them were made together:
 * they become one message, followed by their results.
 */
function restoreAssistantMessages(saved: SessionMessage, modelId: string): TranscriptMessage[] {
  const hasFailed = saved.stopReason === 'error'
  const [opening = '', ...rest] = splitAtToolMarkers(saved.content ?? '')
  const steps = saved.executionSteps ?? []
  const createAnswer = (content: AssistantMessage['content']): AssistantMessage => ({
    role: 'assistant',
    content,
    api: 'openai-completions',
    provider: 'openai',
    model: modelId,
    usage: createNoUsage(),
    finishReason: hasFailed ? 'error' : 'stop',
    stopReason: hasFailed ? 'error' : 'stop',
    timestamp: saved.timestamp,
  })

  // The calls of a failed answer may lack their results.
  if (hasFailed || steps.length === 0 || rest.length === 0) {
    const text = [opening, ...rest.filter((_id, position) => position % 2 === 1)].join('')
    return [createAnswer([{ type: 'text', text }])]
  }

  const messages: TranscriptMessage[] = []
  const remainingSteps = new Set(steps)
  let text = opening
  let batch: ExecutionStep[] = []
  const closeBatch = () => {
    const calls = batch.map(toToolCall)
    messages.push(createAnswer(text ? [{ type: 'text', text }, ...calls] : calls), ...batch.map(toToolResult))
    text = ''
    batch = []
  }

  for (let position = 0; position < rest.length; position += 2) {
    const id = rest[position]
    const followingText = rest[position + 1]!
    const step = steps.find((candidate) => candidate.id === id && remainingSteps.has(candidate))
    if (step) {
      remainingSteps.delete(step)
      batch.push(step)
    }
    if (batch.length === 0) text += followingText
    else if (/[^ \t\n\r]/.test(followingText)) {
      closeBatch()
      text = followingText
    }
  }
  if (batch.length > 0) closeBatch()
  else messages.push(createAnswer([{ type: 'text', text }]))

  batch = [...remainingSteps]
  text = ''
  if (batch.length > 0) closeBatch()
  return messages
}

/** The texts, with the step ids between them. */
function splitAtToolMarkers(text: string): string[] {
  // What follows the last closing bracket holds no marker, and would be searched from each opening one.
  const end = text.lastIndexOf('⟧') + 1
  const parts = text.slice(0, end).split(TOOL_MARKER)
  return [...parts.slice(0, -1), parts.at(-1) + text.slice(end)]
}

function toToolCall({ id, toolName, params }: ExecutionStep): AssistantMessage['content'][number] {
  // The arguments were JSON when the model wrote them, and were stored as JSON.
  const args = (params ?? {}) as JsonObject
  return { type: 'toolCall', id: getCallId(id)!, name: toolName, arguments: args }
}

function toToolResult({ id, toolName, result, error }: ExecutionStep): TranscriptMessage {
  return {
    role: 'toolResult',
    content: [{ type: 'text', text: error || result || '工具执行完成' }],
    toolCallId: getCallId(id)!,
    toolName,
    isError: Boolean(error),
  }
}
