import { getErrorMessage } from './errors.ts'
import { createLogger } from './logger.ts'

const logger = createLogger('JSON Utils')

/** The caller vouches for the shape: only the syntax is checked. */
export function safeJsonParse<T>(text: string, defaultValue: T): T {
  try {
    return JSON.parse(text) as T
  } catch (error) {
    // The engine quotes a piece of the text, which may hold a stored key.
    logger.warn('JSON 解析失败:', getErrorMessage(error).replace(/"[\s\S]*"/, '"…"'))
    return defaultValue
  }
}

export function safeJsonStringify(value: unknown, pretty = false, defaultValue = '{}'): string {
  try {
    return JSON.stringify(value, null, pretty ? 2 : undefined) ?? defaultValue
  } catch (error) {
    logger.warn('JSON 序列化失败:', getErrorMessage(error))
    return defaultValue
  }
}

export function extractJsonField<T>(text: string, field: string, defaultValue: T): T {
  try {
    return (JSON.parse(text) as Record<string, T> | null)?.[field] ?? defaultValue
  } catch {
    return defaultValue
  }
}

export function deepClone<T>(value: T): T {
  try {
    return JSON.parse(JSON.stringify(value)) as T
  } catch (error) {
    logger.warn('深度克隆失败:', getErrorMessage(error))
    return value
  }
}

export function mergeJson<T extends object, S extends object>(target: T, source: S): T & S {
  return { ...target, ...source }
}

/** Texts that were cut may end in half a character. JSON writes that as a sequence which other readers refuse. */
export function replaceHalfCharacters(json: string): string {
  if (!json.includes('\\ud')) return json
  return json.replace(/(?<!\\)((?:\\\\)*)\\ud[89a-f][0-9a-f]{2}/g, '$1\uFFFD')
}

/** Neither `null` nor a list. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function isValidJson(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}
