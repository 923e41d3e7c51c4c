/*
 * Gives an agent a tool to read, update, prune or merge its long-term memory. The execute method
 * picks an entry of ACTIONS; those that write hand a function to changeMemory, which passes it the
 * current text and takes the new one back, usually from the model through ask. A throw on the way
 * ends in describeFailure. After a change the affected system prompts are invalidated. Throughout,
 * an undefined owner id stands for the main memory.
 */
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { ToolPlugin, ToolPluginOptions } from '#main/tools/registry/tool-interface.ts'
import { callAI } from '#main/utils/ai-client/ai-client.ts'
import type { AiMessage } from '#main/utils/ai-client/ai-client-request.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { getSafeErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { TOOL_NAMES } from '#types/tool-names.ts'
import { changeMemory, MAX_MEMORY_LENGTH, readMemory } from './memory-files.ts'
import { createDeleteRequest, createMergeRequest, createRefineRequest } from './memory-prompts.ts'
import { MEMORY_TOOL_DESCRIPTION, type MemoryToolParams, MemoryToolSchema } from './memory-schema.ts'

const logger = createLogger('Memory Tool')

export const memoryToolPlugin: ToolPlugin = {
  metadata: {
    id: 'memory',
    name: '记忆管理',
    version: '1.0.0',
    description: '管理智能体的核心记忆。支持读取和更新记忆，自动提炼和分类信息',
    author: 'Korvane',
    category: 'system',
    tags: ['memory', 'context', 'learning'],
    requiresConfig: false,
  },
  create: ({ sessionId, getCurrentModelConfig }) => [createMemoryTool(sessionId, getCurrentModelConfig)],
}

function createMemoryTool(
  sessionId: string,
  getCurrentModelConfig: ToolPluginOptions['getCurrentModelConfig'],
): AgentTool<MemoryToolParams> {
  const tabId = sessionId || MAIN_TAB_ID
  // Looked up once per tool, so a memory file configured later counts from the next create on.
  const ownTabId = findMemoryOwner(tabId)
  return {
    name: TOOL_NAMES.MEMORY,
    label: '记忆管理',
    description: MEMORY_TOOL_DESCRIPTION,
    parameters: MemoryToolSchema,
    async execute(_toolCallId, params, signal) {
      const ask = async (messages: AiMessage[]) => {
        // Read anew for each request, so a model switched in the meantime is used without building
        // the tool again.
        const { modelId: model, apiKey, baseUrl, apiType } = getCurrentModelConfig?.() ?? {}
        return askForMemory(messages, { model, apiKey, baseUrl, apiType, sessionId: tabId, signal })
      }
      try {
        throwIfCancelled(signal, '记忆操作被取消')
        // A plain lookup would also find inherited names and run toString as if it were an action.
        const run = Object.hasOwn(ACTIONS, params.action) ? ACTIONS[params.action] : undefined
        if (!run) throw new Error(`未知操作: ${params.action}`)
        // Whatever an action returns besides its text ends up in the details.
        const { text, ...details } = await run(params, { tabId, ownTabId, ask, signal })
        return { content: [{ type: 'text', text }], details }
      } catch (error) {
        // A cancellation lands here too and comes back as an answer with isError.
        return describeFailure(error)
      }
    },
  }
}

/** The tab itself when it has a memory of its own; nothing when it uses the main one. */
function findMemoryOwner(tabId: string): string | undefined {
  const hasOwn = tabId !== MAIN_TAB_ID && SystemConfigStore.getInstance().getTabConfig(tabId)?.memoryFile
  return hasOwn ? tabId : undefined
}

function throwIfCancelled(signal: AbortSignal | undefined, text: string): void {
  if (signal?.aborted) throw new DOMException(text, 'AbortError')
}

function describeFailure(error: unknown): ToolResult {
  const message = getSafeErrorMessage(error)
  logger.error('执行失败:', message)
  const text = `记忆操作失败: ${message}`
  return { content: [{ type: 'text', text }], details: { error: message }, isError: true }
}

/** The answer takes the place of the whole memory, so half of one is worse than none. */
async function askForMemory(
  messages: AiMessage[],
  options: Omit<NonNullable<Parameters<typeof callAI>[1]>, 'maxTokens'>,
): Promise<string> {
  // The memory's character limit doubles as the token limit of the answer.
  const { content, isCutOff, usage } = await callAI(messages, { ...options, maxTokens: MAX_MEMORY_LENGTH })
  const memory = content.trim()
  if (!memory) throw new Error('模型返回了空内容，记忆未更改')
  // An answer that used up the whole limit counts as incomplete even when isCutOff is false; one
  // token less passes. Throwing here keeps the half text from being returned as the new memory.
  if (isCutOff || usage.completionTokens >= MAX_MEMORY_LENGTH) {
    throw new Error('模型返回的内容不完整，记忆未更改')
  }
  return memory
}

interface Call {
  tabId: string
  /**
   * Undefined when the agent works on the main memory, whereas tabId still names the agent itself.
   */
  ownTabId: string | undefined
  /** Answers a whole new memory. */
  ask(messages: AiMessage[]): Promise<string>
  signal: AbortSignal | undefined
}

type Answer = { text: string; [detail: string]: unknown }

const ACTIONS: Record<string, (params: MemoryToolParams, call: Call) => Promise<Answer>> = {
  async read(_params, { ownTabId }) {
    const memory = await readMemory(ownTabId)
    const tabId = ownTabId ?? MAIN_TAB_ID
    return { text: `记忆内容：\n\n${memory}`, memory, length: memory.length, tabId }
  },

  async update({ userMessage, updateMainMemory }, call) {
    if (!userMessage) throw new Error('update 操作需要提供 userMessage 参数')
    // Runs inside the change, and once per memory when the main one is updated too, so each memory
    // gets a request built from its own text. A cancellation between the two stops the second
    // request.
    const refine = (memory: string) => {
      throwIfCancelled(call.signal, '记忆提炼操作被取消')
      return call.ask(createRefineRequest(memory, userMessage))
    }
    const tabId = call.ownTabId ?? MAIN_TAB_ID
    if (updateMainMemory) {
      await changeAllMemories(call, refine)
      return {
        text: '记忆已更新（同时更新了主记忆和当前智能体记忆）。',
        success: true,
        updatedMainMemory: true,
        updatedTabMemory: call.ownTabId !== undefined,
        tabId,
      }
    }
    const lengths = await changeOwnMemory(call, refine)
    return { text: '记忆已更新。', success: true, ...lengths, tabId, updatedMainMemory: false }
  },

  async delete({ deleteContent, updateMainMemory }, call) {
    if (!deleteContent) throw new Error('delete 操作需要提供 deleteContent 参数')
    // With updateMainMemory one memory may be blank while the other isn't. The blank one is
    // returned as it is, without a model request.
    const remove = async (memory: string) =>
      memory.trim() ? call.ask(createDeleteRequest(memory, deleteContent)) : memory
    if (updateMainMemory) {
      await changeAllMemories(call, remove)
      return {
        text: '已从主记忆和当前智能体记忆中删除指定内容。',
        success: true,
        deletedFromMain: true,
        deletedFromTab: call.ownTabId !== undefined,
      }
    }
    // Replies early, without touching the file. The check in remove is still needed, since the
    // memory may be emptied before changeOwnMemory gets to it.
    if (!(await readMemory(call.ownTabId)).trim()) {
      return { text: '当前记忆为空，无需删除。', success: true, empty: true }
    }
    await changeOwnMemory(call, remove)
    return { text: '已从记忆中删除指定内容。', success: true, tabId: call.ownTabId ?? MAIN_TAB_ID }
  },

  async merge({ sourceTabName }, call) {
    // Undefined in two cases: no name was given, or the named agent itself uses the main memory.
    const sourceId = sourceTabName ? findSource(sourceTabName) : undefined
    // changeOwnMemory returns just the lengths, so the merged text is carried out of the callback
    // through this variable.
    let mergedMemory = ''
    const lengths = await changeOwnMemory(call, async (memory) => {
      // Read inside the change rather than before it, so a source altered while this change waited
      // its turn is merged in its newer state.
      const sourceMemory = await readMemory(sourceId)
      throwIfCancelled(call.signal, '记忆合并操作被取消')
      mergedMemory = await call.ask(createMergeRequest(memory, sourceMemory))
      return mergedMemory
    })
    const sourceName = sourceTabName || '主记忆'
    return {
      text: `记忆已合并。已将 ${sourceName} 的内容合并到当前智能体。\n\n合并后的记忆内容：\n${mergedMemory}`,
      success: true,
      sourceTabName: sourceName,
      sourceTabId: sourceId ?? MAIN_TAB_ID,
      currentTabId: call.tabId,
      ...lengths,
      mergedMemory,
    }
  },
}

/** The next request of the agent carries the new memory. */
async function changeOwnMemory(
  { tabId, ownTabId }: Call,
  change: (memory: string) => Promise<string>,
): Promise<{ oldLength: number; newLength: number }> {
  // Measured on the texts themselves: going from "own" to "own 2" gives 3 and 5. newLength is
  // taken before the text is stored.
  const lengths = { oldLength: 0, newLength: 0 }
  await changeMemory(ownTabId, async (memory) => {
    const changed = await change(memory)
    lengths.oldLength = memory.length
    lengths.newLength = changed.length
    return changed
  })
  // Has to follow the change, as a prompt rebuilt earlier would still hold the old text. A failed
  // change throws above and leaves the prompt alone. Without a gateway just the file changes.
  getGatewayInstance()?.invalidateSessionSystemPrompt(tabId)
  return lengths
}

/** The main memory, which other agents use too, and the agent's own one if it has any. */
async function changeAllMemories(
  { ownTabId }: Call,
  change: (memory: string) => Promise<string>,
): Promise<void> {
  // One after the other, main memory first. An agent without a memory of its own gets a single
  // pass, so the main one isn't rewritten twice.
  for (const owner of ownTabId ? [undefined, ownTabId] : [undefined]) {
    await changeMemory(owner, change)
    // Inside the loop, so a changed main memory reaches the prompts even when the second change
    // throws.
    getGatewayInstance()?.invalidateAllSystemPrompts()
  }
}

/** The tab whose memory is meant; nothing when it uses the main one. */
function findSource(name: string): string | undefined {
  const gateway = getGatewayInstance()
  if (!gateway) throw new Error('Gateway 实例未设置，无法查找智能体')
  // The title must match exactly; among equal titles the first in the list is taken.
  const tab = gateway.getAllTabs().find(({ title }) => title === name)
  if (!tab) throw new Error(`未找到名为 "${name}" 的智能体`)
  return findMemoryOwner(tab.id)
}
