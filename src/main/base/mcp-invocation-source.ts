import { AsyncLocalStorage } from 'node:async_hooks'
import type { McpInvocationSource } from './gateway.ts'

const storage = new AsyncLocalStorage<McpInvocationSource | undefined>()

/** Binds the source to the work and to all that it starts. Without one, the work isn't bound to its caller's either. */
export function runWithMcpInvocationSource<Result>(
  source: McpInvocationSource | undefined,
  work: () => Result,
): Result {
  return storage.run(source, work)
}

/** Where the present run came from. */
export function getMcpInvocationSource(): McpInvocationSource | undefined {
  return storage.getStore()
}
