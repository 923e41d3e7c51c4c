import { isRecord } from '#shared/utils/json.ts'

/** The names that some models know from other systems. */
const ALIASES = { file_path: 'path', old_string: 'oldText', new_string: 'newText' }

/** The end of the arguments that a model went on to write within the text of its edits. */
const TRAILING_PATH = /^\s*,\s*"(?:path|file_path)"\s*:\s*("(?:[^"\\]|\\.)*")\s*\}/

/** Mends slips of models that can be mended without guessing. Anything but a record stays as it is. */
export function normalizeToolParams(args: unknown): Record<string, unknown> {
  // What isn't a record fails the check that follows.
  if (!isRecord(args)) return args as Record<string, unknown>
  const params: Record<string, unknown> = { ...args }
  for (const [alias, name] of Object.entries(ALIASES)) {
    if (!(alias in params) || name in params) continue
    params[name] = params[alias]
    delete params[alias]
  }
  if (typeof params.edits !== 'string') return params
  const recovered = recoverSerializedEdits(params.edits)
  return { ...recovered, ...params, edits: recovered.edits ?? params.edits }
}

/** Reads edits that were written as a text, and a path behind them. */
export function recoverSerializedEdits(text: string): { edits?: object; path?: string } {
  const trimmed = text.trim()
  const whole = tryParseJsonValue(trimmed)
  if (whole) return { edits: whole }

  const end = findJsonValueEnd(trimmed)
  const edits = end === undefined ? undefined : tryParseJsonValue(trimmed.slice(0, end))
  if (!edits) return {}
  const path = TRAILING_PATH.exec(trimmed.slice(end))?.[1]
  try {
    return path === undefined ? { edits } : { edits, path: JSON.parse(path) }
  } catch {
    return { edits }
  }
}

/** Where the list or record with which the text begins is complete. */
function findJsonValueEnd(text: string): number | undefined {
  const closing: string[] = []
  let isInString = false
  for (let index = 0; index < text.length; index++) {
    const character = text[index]
    if (isInString) {
      if (character === '\\') index++
      else if (character === '"') isInString = false
    } else if (character === '[' || character === '{') {
      closing.push(character === '[' ? ']' : '}')
    } else if (closing.length === 0) {
      return undefined
    } else if (character === '"') {
      isInString = true
    } else if (character === ']' || character === '}') {
      if (closing.pop() !== character) return undefined
      if (closing.length === 0) return index + 1
    }
  }
  return undefined
}

function tryParseJsonValue(text: string): object | undefined {
  if (!/^[[{]/.test(text)) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
