/*
 * Wraps tools so that their calls can be refused or cut off before the result reaches the caller.
 * The duplicate wrapper asks a shared tracker before each call and reports the outcome back to it;
 * the tracker compares calls by a text key built from the tool's name and parameters. A refusal is
 * returned as an error result, while an abort is thrown as an `AbortError`. The abort wrapper
 * keeps no state beyond the run's signal.
 */
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { isAbortError } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Tools')

const MAX_CONSECUTIVE_REPEATS = 2
const MAX_CONSECUTIVE_FAILURES = 5

/** Refuses the fourth of a row of equal calls. One per runtime, cleared at each new user message. */
export class OperationTracker {
  /**
   * Runs per key, whether in a row or not. Refused calls are left out.
   */
  #operations = new Map<string, number>()
  #lastOperationKey: string | undefined
  /**
   * Repeats after the first call of the row, so 0 stands for one call.
   */
  #consecutiveCount = 0
  #consecutiveFailures = 0

  track(toolName: string, params: unknown): boolean {
    const key = generateKey(toolName, params)
    if (key === this.#lastOperationKey) {
      this.#consecutiveCount++
      // The first call leaves the count at 0, the second and third make it 1 and 2, and the fourth
      // makes it 3, which is over the limit of 2. The row goes on after a refusal: only another
      // key or `clear` ends it.
      if (this.#consecutiveCount > MAX_CONSECUTIVE_REPEATS) {
        logger.warn(`⚠️ 检测到连续重复操作 (${this.#consecutiveCount + 1} 次): ${toolName}`)
        return false
      }
    } else {
      this.#lastOperationKey = key
      this.#consecutiveCount = 0
    }
    this.#operations.set(key, (this.#operations.get(key) ?? 0) + 1)
    return true
  }

  /** How often the call has run since the last `clear`. */
  getOperationCount(toolName: string, params: unknown): number {
    return this.#operations.get(generateKey(toolName, params)) ?? 0
  }

  recordFailure(): void {
    this.#consecutiveFailures++
    // Reaching the limit only logs, again at each further failure. No call is refused for it.
    if (this.#consecutiveFailures >= MAX_CONSECUTIVE_FAILURES) {
      logger.warn(`⚠️ 已连续失败 ${this.#consecutiveFailures} 次`)
    }
  }

  recordSuccess(): void {
    this.#consecutiveFailures = 0
  }

  clear(): void {
    this.#operations.clear()
    this.#lastOperationKey = undefined
    this.#consecutiveCount = 0
    this.#consecutiveFailures = 0
  }
}

/** Calls with equal keys count as the same operation. */
function generateKey(toolName: string, params: unknown): string {
  const args = (params ?? {}) as Record<string, unknown>
  // Only the named parameters enter the key, so a call can't pass as new by changing another one.
  // A missing parameter and one that is null give the same key.
  const keyOf = (...names: string[]) =>
    `${toolName}:${stableStringify(Object.fromEntries(names.map((name) => [name, args[name] ?? null])))}`

  // A page changes between two equal actions.
  if (toolName === 'browser') return `browser:${args.action || 'unknown'}:${Date.now()}`
  if (toolName === 'read' && args.path) {
    return keyOf('path', 'offset', 'limit', 'pattern', 'regex', 'contextLines', 'maxMatches')
  }
  if (toolName === 'bash' && args.command) return keyOf('command', 'timeout')
  return `${toolName}:${stableStringify(params)}`
}

/** JSON whose text doesn't depend on the order of the keys. */
function stableStringify(value: unknown): string {
  // `JSON.stringify` returns undefined for undefined and for functions; the fallback keeps the
  // result a string.
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null'
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`
  const record = value as Record<string, unknown>
  const fields = Object.keys(record)
    .sort()
    .map((name) => `${JSON.stringify(name)}:${stableStringify(record[name])}`)
  return `{${fields.join(',')}}`
}

export function wrapToolWithDuplicateDetection(tool: AgentTool, tracker: OperationTracker): AgentTool {
  return {
    ...tool,
    async execute(toolCallId, params, signal, onUpdate) {
      // `track` changes the row, so it must run exactly once per call. A refusal counts neither as
      // a failure nor as a success.
      if (!tracker.track(tool.name, params)) {
        return refuseDuplicate(tool.name, tracker.getOperationCount(tool.name, params))
      }
      try {
        const result = await tool.execute(toolCallId, params, signal, onUpdate)
        if (reportsFailure(result)) tracker.recordFailure()
        else tracker.recordSuccess()
        return result
      } catch (error) {
        tracker.recordFailure()
        throw error
      }
    },
  }
}

function refuseDuplicate(toolName: string, count: number): ToolResult {
  const text = [
    '❌ 操作被阻止：检测到重复操作',
    `   工具: ${toolName}`,
    `   原因: 此操作已执行 ${count} 次`,
    '',
    '⚠️ 不要重复执行相同的操作。',
    '   如果操作失败，请分析错误原因并尝试不同的方法。',
    '   如果需要验证结果，使用不同的命令或参数。',
  ].join('\n')
  return {
    content: [{ type: 'text', text }],
    details: { blocked: true, reason: 'duplicate_operation', count },
    isError: true,
  }
}

/**
 * A result without `isError` is still searched for signs of failure in its text parts. The search
 * is case-sensitive, and its outcome only feeds the failure count; the result itself is passed on
 * unchanged.
 */
function reportsFailure(result: ToolResult): boolean {
  if (result.isError) return true
  return result.content.some((part) => {
    if (part.type !== 'text') return false
    const { text } = part
    const hasFailedCommand =
      text.includes('Command exited with code') && !text.includes('Command exited with code 0')
    return (
      hasFailedCommand ||
      ['SyntaxError', 'Error:', 'Exception:', 'Failed:'].some((sign) => text.includes(sign))
    )
  })
}

/** Ties the tool's calls to a run: once it is stopped, no call starts and none answers any more. */
export function wrapToolWithAbortSignal(tool: AgentTool, runSignal?: AbortSignal): AgentTool {
  if (!runSignal) return tool
  return {
    ...tool,
    async execute(toolCallId, params, callSignal, onUpdate) {
      // Either signal aborts the combined one, and the tool receives it, so it can stop its own
      // work early.
      const signal = callSignal ? AbortSignal.any([callSignal, runSignal]) : runSignal
      const failWhenAborted = (moment: string) => {
        if (!signal.aborted) return
        logger.info(`⏹️ [${tool.name}] ${moment}`)
        throw new DOMException('Aborted', 'AbortError')
      }

      failWhenAborted('工具执行前检测到 abort，跳过执行')
      let result: ToolResult
      try {
        result = await tool.execute(toolCallId, params, signal, onUpdate)
      } catch (error) {
        if (isAbortError(error)) logger.info(`⏹️ [${tool.name}] 工具执行被中断`)
        throw error
      }
      // A tool may ignore the signal and finish. Its result is dropped then, though whatever it
      // did remains done.
      failWhenAborted('工具执行后检测到 abort')
      return result
    },
  }
}
