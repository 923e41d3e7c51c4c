export function sleep(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds))
}

export interface WaitOptions {
  timeout?: number
  interval?: number
  onProgress?: (elapsed: number) => void
}

/** True once the condition holds, false when the time is over before. */
export async function waitUntil(
  condition: () => boolean,
  { timeout = 30_000, interval = 100, onProgress }: WaitOptions = {},
): Promise<boolean> {
  const start = Date.now()
  while (!condition()) {
    const elapsed = Date.now() - start
    if (elapsed >= timeout) return false
    onProgress?.(elapsed)
    await sleep(interval)
  }
  return true
}

export interface RetryOptions {
  /** Counts every attempt, the first one too. */
  maxRetries?: number
  delay?: number
  onRetry?: (attempt: number, error: unknown) => void
}

export async function retry<T>(
  action: () => Promise<T>,
  { maxRetries = 3, delay = 1000, onRetry }: RetryOptions = {},
): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await action()
    } catch (error) {
      onRetry?.(attempt, error)
      if (attempt >= maxRetries) throw error
      await sleep(delay)
    }
  }
}

/** The operation itself goes on after the time-out. */
export async function withTimeout<T>(
  operation: Promise<T>,
  milliseconds: number,
  message = '操作超时',
): Promise<T> {
  const { promise, reject } = Promise.withResolvers<never>()
  const timer = setTimeout(() => reject(new Error(message)), milliseconds)
  try {
    return await Promise.race([operation, promise])
  } finally {
    clearTimeout(timer)
  }
}

/** Results stand in the order in which the tasks ended. The first failure ends the batch. */
export async function batchExecute<T>(tasks: (() => Promise<T>)[], concurrency = 5): Promise<T[]> {
  const results: T[] = []
  const waiting = [...tasks]
  const work = async () => {
    for (let task = waiting.shift(); task; task = waiting.shift()) results.push(await task())
  }
  try {
    await Promise.all(Array.from({ length: Math.max(1, concurrency) }, work))
  } finally {
    waiting.length = 0
  }
  return results
}
