import type {
  AssistantMessageEvent,
  AssistantMessageEventStream,
  ImageContent,
  JsonObject,
  AssistantMessage as LoopAssistantMessage,
  ToolResultMessage as LoopToolResultMessage,
  UserMessage as LoopUserMessage,
  SimpleStreamOptions,
  SystemMessage,
  TextContent,
  ThinkingContent,
  ToolCall,
  TranscriptContext,
  Usage,
} from '@earendil-works/pi-ai'
import type { ModelApiType } from '#types/config.ts'

export type {
  AssistantMessageEvent,
  AssistantMessageEventStream,
  ImageContent,
  JsonObject,
  SystemMessage,
  TextContent,
  ThinkingContent,
  ToolCall,
  Usage,
}

/** The model as the model client reads it for every request. */
export interface RuntimeModel {
  id: string
  name: string
  /** The provider id. */
  provider: string
  api: ModelApiType
  baseUrl: string
  input: ('text' | 'image')[]
  reasoning: boolean
  contextWindow: number
  /** The output limit. */
  maxTokens: number
  cost: { input: number; output: number; cacheRead: number; cacheWrite: number }
  headers: Record<string, string>
  compat?: RuntimeModelCompat
}

/** What the endpoints of a wire format understand. */
export interface RuntimeModelCompat {
  cacheControlFormat?: 'anthropic'
  supportsLongCacheRetention?: boolean
  supportsDeveloperRole?: boolean
  forceAdaptiveThinking?: boolean
}

// Messages restored from the saved history have no times of their own.
type Untimed<Message extends { timestamp: number }> = Omit<Message, 'timestamp'> & { timestamp?: number }

export type UserMessage = Untimed<LoopUserMessage>
export type ToolResultMessage = Untimed<LoopToolResultMessage>
export type AssistantMessage = LoopAssistantMessage & { finishReason?: string }

/**
 * One message of the list that the loop sends to the model. The first one is the `system` message with the
 * system prompt. The loop adds `system` messages without text of its own when the tools change.
 */
export type TranscriptMessage = SystemMessage | UserMessage | AssistantMessage | ToolResultMessage

export interface ToolResult {
  /** All that the model gets to see. */
  content: (TextContent | ImageContent)[]
  /** For the page, the history and the runtime. `success: false` marks a failed call. */
  details?: Record<string, unknown>
  isError?: boolean
}

/** `parallel` calls of one model answer run side by side only when every tool called in it is marked so. */
export type ToolExecutionMode = 'parallel' | 'sequential'

/** Declare `Params` as a type alias: tools with interfaces for parameters don't fit into a list of tools. */
export interface AgentTool<Params = Record<string, unknown>> {
  name: string
  label: string
  /** What the model reads about the tool. */
  description: string
  /** The JSON schema of the arguments, an object with `type: 'object'`. */
  parameters: object
  executionMode?: ToolExecutionMode
  /** Turns the arguments as the model wrote them into what is validated and executed. Throwing fails the call. */
  prepareArguments?(args: unknown): Params
  /** Throws to fail the call; an error named `AbortError` marks it as cancelled. */
  execute(
    toolCallId: string,
    params: Params,
    signal?: AbortSignal,
    onUpdate?: (partialResult: ToolResult) => void,
  ): Promise<ToolResult>
}

/** What the loop sends next: its own copy of the transcript, and the tools that may be called. */
export interface AgentLoopContext {
  messages: TranscriptMessage[]
  tools?: AgentTool[]
}

export type AgentLoopEvent =
  | { type: 'agent_start' }
  | { type: 'agent_end'; messages: TranscriptMessage[] }
  /** A turn is one model answer with its tool calls. */
  | { type: 'turn_start' }
  | { type: 'turn_end'; message: TranscriptMessage; toolResults: ToolResultMessage[] }
  | { type: 'message_start'; message: TranscriptMessage }
  | { type: 'message_update'; message: TranscriptMessage; assistantMessageEvent: AssistantMessageEvent }
  | { type: 'message_end'; message: TranscriptMessage }
  | { type: 'tool_execution_start'; toolCallId: string; toolName: string; args: Record<string, unknown> }
  | {
      type: 'tool_execution_update'
      toolCallId: string
      toolName: string
      args: Record<string, unknown>
      partialResult: ToolResult
    }
  | { type: 'tool_execution_end'; toolCallId: string; toolName: string; result: ToolResult; isError: boolean }

export interface BeforeToolCallContext {
  toolCall: ToolCall
  /** Prepared and validated. */
  args: unknown
}

/** A refused call doesn't run; the model gets the reason as the call's failed result. */
export interface ToolCallRefusal {
  block: true
  reason: string
}

export interface AfterToolCallContext extends BeforeToolCallContext {
  result: ToolResult
  isError: boolean
}

/** Makes one model request. Failures are `error` events of the stream, never thrown. */
export type StreamFunction = (
  model: RuntimeModel,
  context: TranscriptContext,
  options?: SimpleStreamOptions,
) => AssistantMessageEventStream | Promise<AssistantMessageEventStream>

export interface AgentLoopOptions {
  /** Used only when `messages` doesn't begin with a system message. */
  systemPrompt: string
  model: RuntimeModel
  tools: AgentTool[]
  /** The list is copied, so the agent it may have come from can't grow it any more. */
  messages: TranscriptMessage[]
  sessionId: string
  streamFunction: StreamFunction
  /** Asked before every model request. */
  getApiKey(): Promise<string>
  /** Answers what to send instead of `messages`, before every model request. Must not fail. */
  transformContext?(messages: TranscriptMessage[]): Promise<TranscriptMessage[]>
  /** A failure refuses the call too, with the error's message as the reason. */
  beforeToolCall?(context: BeforeToolCallContext, signal?: AbortSignal): Promise<ToolCallRefusal | undefined>
  /** The fields of the answer replace those of the tool's result. */
  afterToolCall?(
    context: AfterToolCallContext,
    signal?: AbortSignal,
  ): Promise<Partial<ToolResult> | undefined>
  /** Called between two model requests of one run; answers the context to go on with, or nothing to keep it. */
  prepareNextTurnWithContext?(
    context: AgentLoopContext,
    signal?: AbortSignal,
  ): Promise<AgentLoopContext | undefined>
  /** Answers the request body to send instead of `payload`, or nothing to send it as it is. */
  onPayload?(payload: unknown, model: RuntimeModel): unknown
}

export interface AgentLoopState {
  /** Replayed from the transcript's system messages. */
  readonly systemPrompt: string
  /** A new model, like new tools, is in force from the next model request on. */
  model: RuntimeModel
  tools: AgentTool[]
  /** Assigning a list copies it; the list read here is the live one. */
  messages: TranscriptMessage[]
  readonly isStreaming: boolean
  /** Why the last run's model request failed or was aborted. Cleared at the start of a run. */
  errorMessage?: string
}

/** One agent: a transcript, and the cycle of model answers and tool calls that extends it. */
export interface AgentLoop {
  readonly state: AgentLoopState
  /** The loop waits for listeners that answer a promise. A listener that throws ends the run. */
  subscribe(listener: (event: AgentLoopEvent) => void | Promise<void>): () => void
  /**
   * Ends with the run, also after a failed or aborted model request: see `state.errorMessage`. Fails with a
   * message containing "already processing" while another run is active.
   */
  prompt(text: string): Promise<void>
  /** Runs on from a transcript that ends with a user message or a tool result. */
  continue(): Promise<void>
  /** Adds a message to the running run, before its next model request. */
  steer(message: LoopUserMessage): void
  abort(): void
  waitForIdle(): Promise<void>
  /** Empties the transcript but for the system prompt. Fails while a run is active. */
  reset(): void
}
