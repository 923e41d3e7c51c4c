import { getErrorMessage } from './errors.ts'
import { isSecretName, redactSecrets } from './redact-secrets.ts'

export interface Logger {
  info(message: string, ...values: unknown[]): void
  warn(message: string, ...values: unknown[]): void
  error(message: string, ...values: unknown[]): void
}

/** A logger whose lines begin with the component's name in square brackets. Secrets are masked. */
export function createLogger(component: string): Logger {
  const line = (message: string, values: unknown[]) =>
    // Further lines (a stack, a text from outside) are indented, so that none of them passes for an entry.
    redactSecrets([`[${component}] ${message}`, ...values.map(formatValue)].join(' ')).replace(
      /\r?\n/g,
      '\n  ',
    )
  return {
    info: (message, ...values) => console.log(line(message, values)),
    warn: (message, ...values) => console.warn(line(message, values)),
    error: (message, ...values) => console.error(line(message, values)),
  }
}

function formatValue(value: unknown): string {
  try {
    if (value instanceof Error) return formatError(value)
    return typeof value === 'object' ? JSON.stringify(value, formatField) : String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}

/** No other fields: HTTP clients hang the whole request, keys included, on their errors. */
function formatError(error: Error): string {
  const frames = error.stack?.match(/\n[ \t]+at [\s\S]*/)?.[0] ?? ''
  const cause = error.cause ? `\ncause: ${getErrorMessage(error.cause)}` : ''
  return getErrorMessage(error) + frames + cause
}

function formatField(name: string, value: unknown): unknown {
  if (value instanceof Error) return getErrorMessage(value)
  return isSecretName(name) && typeof value === 'string' && value ? '***' : value
}
