/**
 * Checks values of unknown type and returns them typed, without converting any. The required
 * checks throw an error that names the argument; the optional ones put a default in place of null
 * or undefined and throw for other wrong types.
 */
export function requireString(value: unknown, name: string): string {
  if (typeof value !== 'string' || !value) throw new Error(`${name} is required and must be a string`)
  return value
}

export function optionalString(value: unknown, defaultValue = ''): string {
  // An empty text is kept here, though `requireString` refuses it.
  if (value == null) return defaultValue
  if (typeof value !== 'string') throw new Error('Value must be a string')
  return value
}

export function requireNumber(value: unknown, name: string): number {
  // NaN is of type number, so it needs a test of its own. Infinity passes.
  if (typeof value !== 'number' || Number.isNaN(value))
    throw new Error(`${name} is required and must be a number`)
  return value
}

export function optionalNumber(value: unknown, defaultValue = 0): number {
  if (value == null) return defaultValue
  if (typeof value !== 'number' || Number.isNaN(value)) throw new Error('Value must be a number')
  return value
}

export function requireBoolean(value: unknown, name: string): boolean {
  if (typeof value !== 'boolean') throw new Error(`${name} is required and must be a boolean`)
  return value
}

export function optionalBoolean(value: unknown, defaultValue = false): boolean {
  if (value == null) return defaultValue
  if (typeof value !== 'boolean') throw new Error('Value must be a boolean')
  return value
}
