import type { ToolResult } from '#main/agent-loop/contract.ts'
import type { CommandOutcome } from './run-command.ts'

// Counted in characters.
const MAX_START = 10_000
const MAX_END = 40_000

/** What a command has printed. Of a long output it keeps the beginning, and the end, where results and errors stand. */
export class CommandOutput {
  #start = ''
  #end = ''
  #omitted = 0

  add(text: string): void {
    const free = MAX_START - this.#start.length
    this.#start += text.slice(0, free)
    this.#end += text.slice(free)
    // Cut once in a while, not for every piece.
    if (this.#end.length > 2 * MAX_END) this.#cut()
  }

  read(): string {
    if (this.#end.length > MAX_END) this.#cut()
    const omission = this.#omitted > 0 ? `\n\n[… 省略中间 ${this.#omitted} 个字符 …]\n\n` : ''
    // A cut may leave half a character, which some model services refuse.
    return `${this.#start}${omission}${this.#end}`.toWellFormed()
  }

  #cut(): void {
    this.#omitted += this.#end.length - MAX_END
    this.#end = this.#end.slice(-MAX_END)
  }
}

export function describeCommandResult(output: CommandOutput, outcome: CommandOutcome): ToolResult {
  const text = output.read().trimEnd()
  if (outcome.exitCode === 0) {
    return { content: [{ type: 'text', text: text || '✅ 命令执行成功（无输出）' }] }
  }
  const reason = outcome.exitCode === null ? outcome.cause : `Command exited with code ${outcome.exitCode}`
  return {
    content: [{ type: 'text', text: text ? `${text}\n\n${reason}` : reason }],
    isError: true,
  }
}
