import type { Usage } from './contract.ts'

/** For answers that no request was counted for. Each gets a record of its own: the loop may write into it. */
export function createNoUsage(): Usage {
  const cost = { input: 0, output: 0, cacheRead: 0, cacheWrite: 0, total: 0 }
  return { input: 0, output: 0, cacheRead: 0, cacheWrite: 0, totalTokens: 0, cost }
}
