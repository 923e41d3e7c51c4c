/*
 * Fills the agent's message list from the saved conversation and keeps it short from then on.
 * Loading reads the stored turn count, which sets how much is asked for, converts the saved
 * messages, blanks their tool results and appends them to the agent's list. The upkeep that runs
 * after a user message also serves a load whose stored count has reached the trigger. Both paths
 * replace `agent.state.messages`, so its array must be read again after a trim, and the stored
 * count is written back to match the new window.
 */
import type { AgentTool, TranscriptMessage } from '#main/agent-loop/contract.ts'
import type { InstanceManager, RuntimeConfig } from '#main/agent-runtime/contract.ts'
import type { ConversationHistories } from '#main/base/gateway.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { manageContext } from '#main/context/context-manager.ts'
import {
  HISTORY_TOOL_RESULT_PLACEHOLDER,
  isRealUserRoundMessage,
  shouldPreserveToolResultContent,
} from '#main/context/history-rules.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { convertSessionMessagesToAgentMessages } from './restored-messages.ts'

const logger = createLogger('AgentRuntime')

/**
 * Rounds left after a trim. Trimming from 20 to 15 leaves room for five more rounds before the
 * list is cut again.
 */
const MAX_USER_ROUNDS = 15
/** Trimming now and then, not at every message, lets prompt caches match the start of most requests. */
const TRIM_AT_ROUNDS = 20

export interface RuntimeHistoryOptions {
  instanceManager: InstanceManager
  runtimeConfig: RuntimeConfig
  getSystemPrompt(): string
  getTools(): AgentTool[]
}

/** Fills the agent's transcript from the saved conversation and keeps it to a window of rounds. */
export class RuntimeHistoryManager {
  readonly #options: RuntimeHistoryOptions

  constructor(options: RuntimeHistoryOptions) {
    this.#options = options
  }

  get #sessionId(): string {
    return this.#options.runtimeConfig.sessionId
  }

  /** Never fails: the agent then goes on with what its transcript holds. */
  async loadHistoryToContext(): Promise<void> {
    try {
      const gateway = getGatewayInstance()
      if (!gateway) return logger.warn('Gateway 未初始化,跳过历史消息加载')
      const sessions = gateway.getSessionManager()
      if (!(await sessions.sessionExists(this.#sessionId))) {
        return logger.info('Session 不存在,跳过历史消息加载')
      }
      // Awaited here so that a rejection ends in the catch below.
      await this.#restore(sessions)
    } catch (error) {
      logger.error('❌ 加载历史消息失败:', getErrorMessage(error))
    }
  }

  async #restore(sessions: ConversationHistories): Promise<void> {
    const turnCount = await sessions.readTurnCount(this.#sessionId)
    // A stored count of 18 asks for 18, so a restart doesn't shorten a window that is still
    // growing towards the trigger; a count of 3 asks for 15.
    const saved = await sessions.loadContextMessages(this.#sessionId, Math.max(MAX_USER_ROUNDS, turnCount))
    if (saved.length === 0) return logger.info('没有历史消息,跳过加载')

    const restored = convertSessionMessagesToAgentMessages(saved, this.#options.runtimeConfig.model.id)
    const replaced = placeholderHistoricalToolResults(restored, 0)
    if (replaced > 0) {
      logger.info(`📦 加载历史时 toolResult 占位裁剪: ${replaced} 条 (启动历史全部占位)`)
    }

    const { agent } = this.#options.instanceManager
    if (!agent) return
    // Restored messages go after those the agent holds, so a second load would append the same
    // history again.
    agent.state.messages = [...agent.state.messages, ...restored]

    // Only raises the count: a stored 0 with 8 restored rounds becomes 8, while a stored 18 stays.
    const rounds = Math.min(countRounds(restored), MAX_USER_ROUNDS)
    if (turnCount < rounds) {
      await sessions.writeTurnCount(this.#sessionId, rounds)
      logger.info(`💾 修复历史窗口轮次: ${turnCount} -> ${rounds}`)
    }
    if (turnCount >= TRIM_AT_ROUNDS) await this.maintainMessageQueue()
    this.#reportCompression(agent.state.messages)
    logWindow('历史消息已加载', agent.state.messages)
  }

  #reportCompression(messages: TranscriptMessage[]): void {
    const { id: modelId, contextWindow } = this.#options.runtimeConfig.model
    // Only the figures are used here; the transcript keeps its full length.
    const { compressed, stats } = manageContext({
      messages,
      modelId,
      contextWindow,
      systemPrompt: this.#options.getSystemPrompt(),
      tools: this.#options.getTools(),
    })
    if (!compressed) return
    logger.info(
      `📊 历史将在请求时压缩: ${stats.messagesBefore} → ${stats.messagesAfter} 条, ` +
        `${stats.tokensBefore} → ${stats.tokensAfter} tokens`,
    )
  }

  /** Runs at the end of each user message: the tool results of that message have served their purpose too. */
  async maintainMessageQueue(): Promise<void> {
    const { agent } = this.#options.instanceManager
    if (!agent) return

    const { messages } = agent.state
    const rounds = findRounds(messages)
    logger.info(`📊 [Maintain] 当前窗口轮次: ${rounds.length} / 触发阈值: ${TRIM_AT_ROUNDS}`)
    const mustTrim = rounds.length >= TRIM_AT_ROUNDS
    if (mustTrim) {
      // With 20 rounds this is the start of the sixth. Cutting where a round begins keeps calls
      // and their results together, and anything before the first round goes too.
      agent.state.messages = messages.slice(rounds.at(-MAX_USER_ROUNDS))
      logger.info(`🗑️ [Maintain] 已移除 ${rounds.length - MAX_USER_ROUNDS} 轮`)
    }
    this.#placeholderToolResults(agent.state.messages)
    logWindow('[Maintain] 完成', agent.state.messages)
    // Comes after the trim in memory, which stands even if the write fails.
    if (mustTrim) await this.#resetTurnCount()
  }

  #placeholderToolResults(messages: TranscriptMessage[]): void {
    const replaced = placeholderHistoricalToolResults(messages, 0)
    if (replaced === 0) return
    logger.info(
      `📦 历史 toolResult 占位裁剪: ${replaced} 条 toolResult 内容替换为占位符 (全部历史 toolResult 占位)`,
    )
  }

  async #resetTurnCount(): Promise<void> {
    try {
      const sessions = getGatewayInstance()?.getSessionManager()
      await sessions?.writeTurnCount(this.#sessionId, MAX_USER_ROUNDS, true)
      logger.info(`💾 裁剪后窗口轮次重置为 ${MAX_USER_ROUNDS}`)
    } catch (error) {
      logger.warn('⚠️ 重置窗口轮次失败:', error)
    }
  }
}

/**
 * Replaces, in place, what the tool results before the latest `keepRecentRounds` rounds say, and answers how many.
 * The results themselves stay: every tool call needs one.
 */
export function placeholderHistoricalToolResults(
  messages: TranscriptMessage[],
  keepRecentRounds = 1,
): number {
  let boundary = messages.length
  // Zero needs its own path, because `at(-0)` would give the first round. With rounds at 0, 4 and
  // 9, keeping one puts the boundary at 9; with a single round it is 0 and nothing is replaced.
  if (keepRecentRounds > 0) {
    const rounds = findRounds(messages)
    boundary = rounds.length > keepRecentRounds ? rounds.at(-keepRecentRounds)! : 0
  }
  let replaced = 0
  // The slice copies the array, not the messages, so the changes reach the caller's objects.
  for (const message of messages.slice(0, boundary)) {
    if (message.role !== 'toolResult' || shouldPreserveToolResultContent(message)) continue
    const text = message.content.find((part) => part.type === 'text')?.text
    // Results already replaced aren't counted, so a repeated pass answers 0 and logs nothing.
    if (text === HISTORY_TOOL_RESULT_PLACEHOLDER) continue
    message.content = [{ type: 'text', text: HISTORY_TOOL_RESULT_PLACEHOLDER }]
    replaced++
  }
  return replaced
}

/** The positions at which the rounds begin. */
function findRounds(messages: readonly TranscriptMessage[]): number[] {
  return messages.flatMap((message, position) => (isRealUserRoundMessage(message) ? [position] : []))
}

const countRounds = (messages: readonly TranscriptMessage[]) => findRounds(messages).length

function logWindow(occasion: string, messages: readonly TranscriptMessage[]): void {
  logger.info(`📊 ${occasion}: ${messages.length} 条消息, ${countRounds(messages)} 轮`)
}
