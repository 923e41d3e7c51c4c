import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { FAILURE_PHRASES, PREFIXES, REPORT_LINES, WHOLE_TEXTS } from './tool-result-translations.ts'

// The tools write Chinese. For users of the English page the lines that the tools themselves made are translated;
// the text of files, pages and conversations and the output of commands passes as it is.

/** `getLanguage` is asked after each call, so that a change of the setting holds from the next answer on. */
export function localizeToolResult(tool: AgentTool, getLanguage: () => string): AgentTool {
  const isEnglish = () => {
    try {
      return getLanguage() === 'en'
    } catch {
      // What the tool has done stays done, also when the settings can't be read.
      return false
    }
  }
  return {
    ...tool,
    async execute(...call) {
      let result: ToolResult
      try {
        result = await tool.execute(...call)
      } catch (error) {
        throw isEnglish() ? localizeError(tool.name, error) : error
      }
      return isEnglish() ? localizeResult(tool.name, result) : result
    },
  }
}

/** The error stays the same one: its name tells a cancellation from a failure. */
function localizeError(toolName: string, error: unknown): unknown {
  if (!(error instanceof Error)) return new Error(localizeText(toolName, String(error), true))
  Reflect.defineProperty(error, 'message', { value: localizeText(toolName, error.message, true) })
  return error
}

function localizeResult(toolName: string, result: ToolResult): ToolResult {
  const isFailure = result.isError === true || result.details?.success === false
  // Without a pattern, `read` answers the file's text and nothing else.
  if (toolName === 'read' && !isFailure && result.details?.totalMatches === undefined) return result
  const content = result.content.map((part) =>
    part.type === 'text' ? { ...part, text: localizeText(toolName, part.text, isFailure) } : part,
  )
  return { ...result, content }
}

const NO_OUTPUT = '✅ 命令执行成功（无输出）'

function localizeText(toolName: string, text: string, isFailure: boolean): string {
  // A failed command's output is its own as well.
  if (toolName === 'bash' && text.trim() !== NO_OUTPUT) return text
  const isReport = toolName in REPORT_LINES
  if (text.trimStart().startsWith('{') && (isReport || isFailure))
    return localizeJson(toolName, text, isFailure)
  return translateText(toolName, text, isFailure)
}

/** Of a record, the tool's own words are the `message` and the `error` in it. */
function localizeJson(toolName: string, text: string, isFailure: boolean): string {
  const localizeField = (name: string, value: unknown) => {
    if (typeof value !== 'string' || (name !== 'message' && name !== 'error')) return value
    return translateText(toolName, value, isFailure || name === 'error')
  }
  try {
    return JSON.stringify(JSON.parse(text, localizeField), null, 2)
  } catch {
    return translateText(toolName, text, isFailure)
  }
}

function translateText(toolName: string, text: string, isFailure: boolean): string {
  const whole = WHOLE_TEXTS.get(text.trim())
  if (whole) return text.startsWith(' ') ? ` ${whole}` : whole

  const isOwnStart = (prefix: string) => text.startsWith(prefix) && (isFailure || prefix.startsWith('✅'))
  const [chinese, english] = PREFIXES.find(([prefix]) => isOwnStart(prefix)) ?? []
  if (chinese !== undefined) {
    const rest = text.slice(chinese.length)
    return english + (isFailure ? translateText(toolName, rest, isFailure) : rest)
  }
  const report = translateReport(toolName, text)
  return isFailure ? translatePhrases(report) : report
}

function translateReport(toolName: string, text: string): string {
  const rules = REPORT_LINES[toolName]
  if (!rules) return text
  const translateLine = (line: string) =>
    rules.reduce((result, [pattern, english]) => result.replace(pattern, english), line)
  return text.split('\n').map(translateLine).join('\n')
}

const ANY_FAILURE_PHRASE = new RegExp([...FAILURE_PHRASES.keys()].join('|'), 'g')

function translatePhrases(text: string): string {
  return text.replace(ANY_FAILURE_PHRASE, (phrase) => FAILURE_PHRASES.get(phrase) ?? phrase)
}
