import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'

/** In UTF-8. */
export const TOOL_CALL_ARGUMENT_MAX_BYTES = 1024 * 1024
export const TOOL_CALL_ARGUMENT_MAX_DEPTH = 32

interface ArgumentCount {
  toolName: string
  bytes: number
  depth: number
  maxDepth: number
  inString: boolean
  escaped: boolean
}

/**
 * Measures the arguments of each tool call while one model answer streams in, so that a runaway call can be cut off
 * before it is complete. Keeps no text, only counts, by the call's index in the answer's content.
 */
export class ToolCallArgumentGuard {
  readonly #counts = new Map<number, ArgumentCount>()

  start(contentIndex: number, toolName: string): void {
    this.#counts.set(contentIndex, {
      toolName: toolName || 'unknown',
      bytes: 0,
      depth: 0,
      maxDepth: 0,
      inString: false,
      escaped: false,
    })
  }

  /** Answers why the call must end, or nothing while the limits hold. */
  append(contentIndex: number, delta: string): Error | undefined {
    const count = this.#counts.get(contentIndex)
    if (!count) return undefined
    count.bytes += Buffer.byteLength(delta)
    countNesting(count, delta)

    if (count.bytes > TOOL_CALL_ARGUMENT_MAX_BYTES) {
      return createGuardError(count, `大小超过 ${TOOL_CALL_ARGUMENT_MAX_BYTES} bytes`)
    }
    if (count.maxDepth > TOOL_CALL_ARGUMENT_MAX_DEPTH) {
      return createGuardError(count, `JSON 嵌套超过 ${TOOL_CALL_ARGUMENT_MAX_DEPTH} 层`)
    }
    return undefined
  }

  end(contentIndex: number): void {
    this.#counts.delete(contentIndex)
  }
}

function countNesting(count: ArgumentCount, delta: string): void {
  for (const character of delta) {
    if (count.escaped) {
      count.escaped = false
    } else if (character === '"') {
      count.inString = !count.inString
    } else if (count.inString) {
      count.escaped = character === '\\'
    } else if (character === '{' || character === '[') {
      count.depth++
      count.maxDepth = Math.max(count.maxDepth, count.depth)
    } else if (character === '}' || character === ']') {
      count.depth = Math.max(0, count.depth - 1)
    }
  }
}

function createGuardError({ toolName }: ArgumentCount, reason: string): Error {
  return new Error(`TOOL_CALL_ARGUMENT_GUARD: 工具 ${toolName} 的参数生成已中止：${reason}`)
}

/** Calls run side by side only when all their tools ask for it, so a tool that doesn't say runs alone. */
export function withDefaultSequentialExecution(tools: readonly AgentTool[]): AgentTool[] {
  return tools.map((tool) => ({ ...tool, executionMode: tool.executionMode ?? 'sequential' }))
}

const OUTPUT_FILE_TOOLS = ['doc_analysis', 'image_generation', 'video_generation']

/** Whether the tool's successful results name a file that it produced. */
export function isToolOutputFile(toolName: string): boolean {
  return OUTPUT_FILE_TOOLS.includes(toolName)
}

/** With forward slashes on every platform. */
export function getToolOutputFilePath(result: Pick<ToolResult, 'details'> | undefined): string | undefined {
  const file = result?.details?.path
  return typeof file === 'string' && file.trim() ? file.trim().replaceAll('\\', '/') : undefined
}
