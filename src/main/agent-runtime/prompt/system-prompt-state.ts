import { TIMEOUTS } from '#main/base/timeouts.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { withTimeout } from '#shared/utils/waiting.ts'

const logger = createLogger('AgentRuntime')

/** The tab's full system prompt: built once, and used until something that it shows has changed. */
export class SystemPromptState {
  readonly #build: () => Promise<string>
  #prompt = ''
  /** Changes with every invalidation, so that a build notices one that came meanwhile. */
  #generation = 0
  /** Settles with the running build. */
  #building: Promise<void> | undefined

  constructor(build: () => Promise<string>) {
    this.#build = build
  }

  /** Empty before the first build and after an invalidation. */
  get prompt(): string {
    return this.#prompt
  }

  invalidate(): void {
    this.#generation++
    this.#prompt = ''
    logger.info('系统提示词已标记为需要重建')
  }

  /** Builds the prompt unless there is one, and again when it has become stale on the way. */
  async ensure(): Promise<void> {
    while (!this.#prompt) {
      if (this.#building) {
        logger.info('⏳ 系统提示词正在初始化中,等待完成...')
        await withTimeout(this.#building, TIMEOUTS.AGENT_MESSAGE_TIMEOUT, '系统提示词初始化超时')
        continue
      }
      const generation = this.#generation
      const { promise, resolve } = Promise.withResolvers<void>()
      this.#building = promise
      try {
        const prompt = await this.#build()
        if (generation !== this.#generation) continue
        this.#prompt = prompt
        logger.info(`✅ 系统提示词初始化成功,长度: ${prompt.length}`)
        return
      } finally {
        this.#building = undefined
        resolve()
      }
    }
  }
}
