import type { AgentLoop, AgentLoopEvent } from '#main/agent-loop/contract.ts'
import { createFileMarkers } from '#main/agent-runtime/tools/file-markers.ts'
import {
  extractFileChanges,
  extractResultText,
  isToolErrorResult,
} from '#main/agent-runtime/tools/tool-outcome.ts'
import { shouldUseServerBilling } from '#main/model-quota/server-billing.ts'
import { formatToolMarker, isMarkerStepId } from '#shared/file-change-marker.ts'
import { generateStepId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ExecutionSteps, StepStart } from './execution-steps.ts'
import { SilenceWatch } from './silence-watch.ts'
import { ThinkFilter, type ThinkingListener } from './think-filter.ts'
import { estimateRequestInput, type UsageAccount } from './usage-account.ts'

const logger = createLogger('MessageHandler')

const THINKING_LOG_INTERVAL_MS = 5000

type EventOf<Type extends AgentLoopEvent['type']> = Extract<AgentLoopEvent, { type: Type }>

/** One prompt's way through the agent loop: turns the loop's events into answer text, steps and usage. */
export class ModelRun {
  readonly agent: AgentLoop
  readonly abortController = new AbortController()
  readonly silence: SilenceWatch
  /** Whether the server itself bills the model's usage. */
  readonly isServerBilled: boolean
  /** The text so far, with its markers. */
  answer = ''
  toolCallCount = 0
  /** Present once the agent has ended. */
  outcome?: { error?: unknown }
  #wake?: () => void
  readonly #sessionId: string
  readonly #steps: ExecutionSteps
  readonly #usage: UsageAccount
  readonly #thinkFilter: ThinkFilter
  #unreadAnswer = ''
  /** By the ids of their calls. */
  readonly #runningSteps = new Map<string, StepStart>()

  constructor(agent: AgentLoop, sessionId: string, steps: ExecutionSteps, usage: UsageAccount) {
    const { id, baseUrl } = agent.state.model
    this.agent = agent
    this.isServerBilled = shouldUseServerBilling(id, baseUrl)
    this.silence = new SilenceWatch(sessionId)
    this.#sessionId = sessionId
    this.#steps = steps
    this.#usage = usage
    this.#thinkFilter = new ThinkFilter(recordThinking(steps))
  }

  get isCancelled(): boolean {
    return this.abortController.signal.aborted
  }

  get isToolRunning(): boolean {
    return this.#runningSteps.size > 0
  }

  /** A failure becomes part of the outcome: a run that was stopped has nobody left to catch it. */
  start(prompt: string): void {
    const end = (outcome: { error?: unknown }) => {
      this.outcome = outcome
      this.#wake?.()
    }
    this.agent.prompt(prompt).then(
      () => end({}),
      (error) => end({ error }),
    )
  }

  /** Waits until the agent has ended, but no longer than this. */
  async waitForEnd(milliseconds: number): Promise<void> {
    if (this.outcome) return
    const { promise, resolve } = Promise.withResolvers<void>()
    const timer = setTimeout(resolve, milliseconds)
    this.#wake = resolve
    await promise
    clearTimeout(timer)
  }

  /** Takes the text that has been added since the last call. */
  readAnswer(): string {
    const text = this.#unreadAnswer
    this.#unreadAnswer = ''
    return text
  }

  handleEvent(event: AgentLoopEvent): void {
    if (event.type.startsWith('tool_')) this.silence.noteVisibleActivity()
    // Of messages, only text counts.
    else if (!event.type.startsWith('message_')) this.silence.noteActivity()

    switch (event.type) {
      case 'turn_start':
        this.#startTurn()
        break
      case 'message_update':
        this.#addText(event)
        break
      case 'tool_execution_start':
        this.#startTool(event)
        break
      case 'tool_execution_update':
        this.#updateTool(event)
        break
      case 'tool_execution_end':
        this.#endTool(event)
        break
      case 'turn_end':
        this.#recordUsage(event)
        break
      case 'agent_end':
        this.#append(this.#thinkFilter.finishUnclosedThinking({ recoverFollowingLines: true }))
    }
  }

  /** What arrives after the run was stopped changes nothing, but a completed request may have been charged. */
  handleLateEvent(event: AgentLoopEvent): void {
    if (event.type !== 'turn_end' || !this.isServerBilled || !('stopReason' in event.message)) return
    const { stopReason } = event.message
    if (stopReason !== 'aborted' && stopReason !== 'error') this.#recordUsage(event)
  }

  #append(text: string): void {
    this.answer += text
    this.#unreadAnswer += text
  }

  #startTurn(): void {
    this.#usage.turnCount += 1
    this.#append(this.#thinkFilter.beginTurn())
    // Every turn begins a paragraph of its own.
    if (this.answer && !this.answer.endsWith('\n\n')) {
      logger.info(`[Turn] 新段落，上文结尾: ${JSON.stringify(this.answer.slice(-20))}`)
      this.#append(this.answer.endsWith('\n') ? '\n' : '\n\n')
    }
    if (!this.isServerBilled) this.#usage.inputEstimate += estimateRequestInput(this.agent.state)
  }

  #addText({ assistantMessageEvent: update }: EventOf<'message_update'>): void {
    if (update.type !== 'text_delta' || !update.delta) return
    this.silence.noteActivity()
    const visible = this.#thinkFilter.processThinkingDelta(update.delta)
    if (!visible) return
    this.#append(visible)
    this.silence.noteVisibleActivity()
  }

  #startTool({ toolCallId, toolName, args }: EventOf<'tool_execution_start'>): void {
    this.#append(this.#thinkFilter.finishUnclosedThinking({ recoverFollowingLines: false }))
    this.toolCallCount += 1
    // Providers choose the ids: some don't fit into a marker, others come again in every answer.
    const isUsable = toolCallId && isMarkerStepId(toolCallId) && !this.#steps.has(toolCallId)
    const step = { id: isUsable ? toolCallId : generateStepId(), toolName, params: args }
    this.#runningSteps.set(toolCallId, step)
    this.#steps.add(step)
    this.#append(`\n\n${formatToolMarker(step.id)}\n\n`)
  }

  #updateTool({ toolCallId, partialResult }: EventOf<'tool_execution_update'>): void {
    const step = this.#runningSteps.get(toolCallId)
    if (step) this.#steps.update(step.id, { result: extractResultText(partialResult) })
  }

  #endTool({ toolCallId, result, isError }: EventOf<'tool_execution_end'>): void {
    const step = this.#runningSteps.get(toolCallId)
    if (!step) return
    this.#runningSteps.delete(toolCallId)
    const text = extractResultText(result)
    const hasFailed = isToolErrorResult(result, isError)
    const fileChanges = extractFileChanges(result, this.#sessionId)
    this.#steps.update(step.id, {
      result: text,
      status: hasFailed ? 'error' : 'success',
      ...(hasFailed && { error: text }),
      ...(fileChanges.length > 0 && { fileChanges }),
    })
    if (hasFailed) return
    for (const marker of createFileMarkers(step, result, fileChanges, this.#sessionId)) {
      this.#append(`\n\n${marker}\n\n`)
    }
  }

  #recordUsage({ message }: EventOf<'turn_end'>): void {
    if (!('usage' in message) || !message.usage) return
    if (this.isServerBilled) this.#usage.recordServerUsage(message.usage)
    else this.#usage.record(message.usage)
    logger.info(`💾 [Prompt Cache] 命中率 ${this.#usage.cacheHitRate ?? 0}%`)
  }
}

/** Makes each thinking phase a step. */
function recordThinking(steps: ExecutionSteps): ThinkingListener {
  let id = ''
  let deltaCount = 0
  let loggedAt = 0
  return {
    begin() {
      id = generateStepId()
      steps.add({ id, toolName: 'thinking' })
    },
    progress(text) {
      deltaCount += 1
      if (Date.now() - loggedAt >= THINKING_LOG_INTERVAL_MS) {
        loggedAt = Date.now()
        logger.info(`🧠 Thinking delta #${deltaCount}, ${text.length} 字符`)
      }
      steps.update(id, { result: text })
    },
    complete(text) {
      steps.update(id, { result: text, status: 'success' })
    },
  }
}
