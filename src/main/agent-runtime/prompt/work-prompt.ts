import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { TabConfig } from '#main/database/tab-config.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('transformContext')

const HEADING = `[系统指令 - 工作提示词（最高优先级）]

以下是用户为当前会话设定的工作提示词，优先级高于所有默认指导。当工作提示词与其他系统指令冲突时，必须以工作提示词为准。`

export function describeProjectFolder(folder: string): string {
  return `项目工作文件夹: ${folder}\n选择绑定后，该文件夹作为专项项目工作区，智能体会优先操作项目目录。`
}

/** What the user set for this one tab: the project folder, then the work prompt. */
function getWorkPromptSections(tab: TabConfig | null): string[] {
  const folder = tab?.boundFolder && describeProjectFolder(tab.boundFolder)
  return [folder, tab?.workPrompt].filter((section) => section !== undefined).filter(Boolean)
}

/**
 * Puts the tab's work prompt in front of a request's messages. Neither the transcript nor the system prompt holds it,
 * so the system prompt, with which the model client begins the request, stays the same for the prompt caches.
 */
export function addWorkPrompt(messages: TranscriptMessage[], sessionId: string): TranscriptMessage[] {
  const sections = getWorkPromptSections(SystemConfigStore.getInstance().getTabConfig(sessionId))
  logger.info(`📊 发送给 LLM 的 messages: ${messages.length} 条`)
  if (sections.length === 0) return messages
  return [{ role: 'user', content: [HEADING, ...sections].join('\n\n'), timestamp: 0 }, ...messages]
}
