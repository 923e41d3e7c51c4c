import type { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type { ResetRuntimeOptions } from '#main/base/gateway.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { sleep } from '#shared/utils/waiting.ts'

const logger = createLogger('Gateway')

const RUNTIME_IDLE_TIMEOUT = 30 * 60 * 1000
const RUNTIME_GC_INTERVAL = 60 * 1000
/** What a destroyed runtime gets to let go of its resources before the next one starts. */
const RECREATION_PAUSE = 500

interface PooledRuntime {
  runtime: AgentRuntime
  /** When it was last asked for. */
  lastActive: number
}

/** The live runtimes, at most one for each tab. One that isn't asked for goes after half an hour. */
export class RuntimePool {
  readonly #create: (tabId: string) => AgentRuntime
  readonly #isAnswering: (tabId: string) => boolean
  readonly #runtimes = new Map<string, PooledRuntime>()
  readonly #destructions = new Map<string, Promise<void>>()
  #idleSweep: NodeJS.Timeout | undefined

  /** `isAnswering` also knows of runs that wait for their runtime to be built. */
  constructor(create: (tabId: string) => AgentRuntime, isAnswering: (tabId: string) => boolean) {
    this.#create = create
    this.#isAnswering = isAnswering
  }

  get(tabId: string): AgentRuntime | undefined {
    return this.#runtimes.get(tabId)?.runtime
  }

  /** In the order of their creation. */
  entries(): [tabId: string, runtime: AgentRuntime][] {
    return [...this.#runtimes].map(([tabId, { runtime }]) => [tabId, runtime])
  }

  isGenerating(tabId: string): boolean {
    return this.#isAnswering(tabId) || (this.get(tabId)?.isCurrentlyGenerating() ?? false)
  }

  isAnyGenerating(): boolean {
    return [...this.#runtimes.keys()].some((tabId) => this.isGenerating(tabId))
  }

  /** Fails when no model is configured; nothing is kept then. */
  getOrCreate(tabId: string): AgentRuntime {
    const runtime = this.get(tabId) ?? this.#create(tabId)
    this.#runtimes.set(tabId, { runtime, lastActive: Date.now() })
    if (!this.#idleSweep) {
      this.#idleSweep = setInterval(() => this.destroyIdle(), RUNTIME_GC_INTERVAL)
      this.#idleSweep.unref()
      logger.info('✅ Runtime 空闲回收定时器已启动')
    }
    return runtime
  }

  destroyIdle(): void {
    const now = Date.now()
    const idle = [...this.#runtimes]
      .filter(
        ([tabId, { lastActive }]) => now - lastActive > RUNTIME_IDLE_TIMEOUT && !this.isGenerating(tabId),
      )
      .map(([tabId]) => tabId)
    for (const tabId of idle) this.destroyInBackground(tabId)
    if (idle.length > 0)
      logger.info(`🧹 已回收 ${idle.length} 个空闲 Runtime，剩余 ${this.#runtimes.size} 个`)
    if (this.#runtimes.size === 0) this.stopIdleSweep()
  }

  stopIdleSweep(): void {
    clearInterval(this.#idleSweep)
    this.#idleSweep = undefined
  }

  /** Until it is destroyed, the tab keeps its runtime: whoever needs a living one waits for `whenDestroyed`. */
  async destroy(tabId: string): Promise<void> {
    const runtime = this.get(tabId)
    if (!runtime) {
      logger.info(`会话 Runtime 不存在: ${tabId}`)
      return
    }
    await this.#trackDestruction(tabId, runtime)
    if (this.get(tabId) === runtime) this.#runtimes.delete(tabId)
    logger.info('✅ 会话 Runtime 已销毁并移除')
  }

  /** The tab's next runtime may start at once. */
  destroyInBackground(tabId: string): void {
    const runtime = this.get(tabId)
    if (!runtime) return
    this.#runtimes.delete(tabId)
    this.#trackDestruction(tabId, runtime).catch((error) => logger.error('❌ 销毁 Runtime 失败:', error))
  }

  destroyAllInBackground(): void {
    for (const tabId of [...this.#runtimes.keys()]) {
      logger.info(`销毁 AgentRuntime: ${tabId}`)
      this.destroyInBackground(tabId)
    }
  }

  async destroyAll(): Promise<void> {
    this.stopIdleSweep()
    const destructions = this.entries().map(([tabId, runtime]) => this.#trackDestruction(tabId, runtime))
    this.#runtimes.clear()
    await Promise.all(destructions)
  }

  async #trackDestruction(tabId: string, runtime: AgentRuntime): Promise<void> {
    const destruction = runtime.destroy().finally(() => {
      if (this.#destructions.get(tabId) === destruction) this.#destructions.delete(tabId)
    })
    this.#destructions.set(tabId, destruction)
    await destruction
  }

  async whenDestroyed(tabId: string): Promise<void> {
    await this.#destructions.get(tabId)?.catch(() => undefined)
  }

  async reset(
    tabId: string,
    { reason = '未知原因', recreate = true }: ResetRuntimeOptions = {},
  ): Promise<AgentRuntime | undefined> {
    logger.info(`🔄 重置会话 Runtime: ${tabId}，原因: ${reason}，重新创建: ${recreate}`)
    await this.destroy(tabId)
    if (!recreate) {
      logger.info('✅ 会话 Runtime 重置完成（仅销毁）')
      return undefined
    }
    await sleep(RECREATION_PAUSE)
    return this.getOrCreate(tabId)
  }
}
