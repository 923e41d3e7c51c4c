/*
 * Builds transcript messages and their parts from a few words, filling the remaining fields with
 * fixed values so that tests can compare results exactly.
 */
import type {
  AssistantMessage,
  ToolCall,
  ToolResultMessage,
  TranscriptMessage,
  UserMessage,
} from '#main/agent-loop/contract.ts'
import { createNoUsage } from '#main/agent-loop/no-usage.ts'

// Short ways to write the transcripts that tests need.

/** A text that is estimated at that many tokens. */
export function textOf(tokens: number): string {
  // Four characters stand for one token: `textOf(3)` has 12 characters.
  return 'abcd'.repeat(tokens)
}

export function systemPrompt(text: string): TranscriptMessage {
  return { role: 'system', content: text, timestamp: 0 }
}

export function user(text: string): UserMessage {
  return { role: 'user', content: text }
}

/** Texts become text parts. */
export function answer(...parts: (string | AssistantMessage['content'][number])[]): AssistantMessage {
  return {
    role: 'assistant',
    content: parts.map((part) => (typeof part === 'string' ? { type: 'text', text: part } : part)),
    api: 'openai-completions',
    provider: 'test',
    model: 'test',
    usage: createNoUsage(),
    stopReason: 'stop',
    timestamp: 0,
  }
}

export function call(id: string, name = 'read', args: ToolCall['arguments'] = {}): ToolCall {
  return { type: 'toolCall', id, name, arguments: args }
}

/**
 * `fields` is applied last, so it can replace any default, such as `isError` or `toolName`.
 */
export function toolResult(
  toolCallId: string,
  text: string,
  fields: Partial<ToolResultMessage> = {},
): ToolResultMessage {
  return {
    role: 'toolResult',
    toolCallId,
    toolName: 'read',
    content: [{ type: 'text', text }],
    isError: false,
    ...fields,
  }
}

/** Makes every change to the messages fail. */
export function freeze<Value>(value: Value): Value {
  // Goes down through nested objects and arrays, and stops at primitives and null. The value must
  // not contain itself, since objects already frozen are walked again.
  if (typeof value === 'object' && value !== null) Object.values(Object.freeze(value)).forEach(freeze)
  return value
}
