import { AgentApiError } from '#main/agent-api/errors.ts'
import type { RequestEvent } from './request-stream.ts'

const DEFAULT_TIMEOUT = 300_000

/** A timer takes no longer wait. */
const MAX_TIMEOUT = 2 ** 31 - 1

interface Reply {
  content: string
  messageId?: string
  totalDuration?: number
}

/** Puts the pieces of one answer together. */
export function collectReply() {
  const { promise, resolve, reject } = Promise.withResolvers<Reply>()
  // It may fail long before anybody waits for it.
  promise.catch(() => {})
  const reply: Reply = { content: '' }
  const take = (event: RequestEvent) => {
    if (event.type === 'message:error') reject(event.failure)
    if (event.type !== 'message:stream') return
    reply.messageId = event.messageId
    reply.content += event.content
    reply.totalDuration = event.totalDuration
    if (event.done) resolve(reply)
  }
  return { promise, take, fail: reject }
}

/** In milliseconds. */
export function readTimeout(timeout: unknown, minimum = 0): number {
  if (typeof timeout !== 'number' || !Number.isFinite(timeout)) return DEFAULT_TIMEOUT
  return Math.min(Math.max(timeout, minimum), MAX_TIMEOUT)
}

export function createTimeoutError(timeout: number): AgentApiError {
  return new AgentApiError('TIMEOUT', `等待回复超时（${Math.round(timeout / 1000)}秒）`)
}
