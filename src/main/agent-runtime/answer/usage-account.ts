import type { AgentLoopState, Usage } from '#main/agent-loop/contract.ts'
import { estimateUsageTokens } from '#main/database/usage-counters.ts'

/** What the model runs of one user message have used. */
export class UsageAccount {
  turnCount = 0
  /** An estimate, only for models whose usage the server doesn't bill itself. */
  inputEstimate = 0
  output = 0
  total = 0
  #freshInput = 0
  #cacheRead = 0
  #cacheWrite = 0
  /** Records that a stopped run and the next one may both report. */
  readonly #billed = new WeakSet<Usage>()

  get input(): number {
    return this.#freshInput + this.#cacheRead + this.#cacheWrite
  }

  /** The share of the input that came from the prompt cache, in per cent with one decimal. */
  get cacheHitRate(): number | undefined {
    return this.input ? Number(((this.#cacheRead / this.input) * 100).toFixed(1)) : undefined
  }

  reset(): void {
    this.turnCount = 0
    this.inputEstimate = 0
    this.output = 0
    this.total = 0
    this.#freshInput = 0
    this.#cacheRead = 0
    this.#cacheWrite = 0
  }

  record(usage: Partial<Usage>): void {
    const { input = 0, output = 0, cacheRead = 0, cacheWrite = 0, totalTokens = 0 } = usage
    this.#freshInput += input
    this.#cacheRead += cacheRead
    this.#cacheWrite += cacheWrite
    this.output += output
    this.total += Math.max(0, totalTokens)
  }

  /** Counts a record of a model that the server bills, once. */
  recordServerUsage(usage: Usage): void {
    if (!(usage.totalTokens > 0) || this.#billed.has(usage)) return
    this.#billed.add(usage)
    this.record(usage)
  }
}

/** What the next request of this agent sends, roughly. */
export function estimateRequestInput({ systemPrompt, tools, messages }: AgentLoopState): number {
  const toolTexts = tools.map(
    ({ name, label, description, parameters }) => name + label + description + JSON.stringify(parameters),
  )
  const parts = messages.flatMap(({ content }): (string | MessagePart)[] =>
    typeof content === 'string' ? [content] : content,
  )
  return [systemPrompt, ...toolTexts, ...parts].reduce((sum, part) => sum + estimatePart(part), 0)
}

type MessagePart = Exclude<AgentLoopState['messages'][number]['content'], string>[number]

function estimatePart(part: string | MessagePart): number {
  if (typeof part === 'string') return estimateUsageTokens(part)
  if (part.type !== 'image') return estimateUsageTokens(JSON.stringify(part))
  // Megabytes of plain characters would hold up the event loop at every turn.
  return estimateUsageTokens(JSON.stringify({ ...part, data: '' })) + Math.ceil(part.data.length / 2)
}
