/*
 * Joins the workspace section, the names from the configuration store and the saved memory into
 * one newline-separated prompt. The two asynchronous parts are awaited one after the other, and
 * either may fail: it is logged and left out, while the rest is still built.
 */
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { buildWorkspaceSection } from '#main/prompts/workspace-section.ts'
import { getMemoryContent } from '#main/tools/memory-tool/memory-files.ts'
import { APP_NAME } from '#shared/constants/app-info.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('AgentRuntime')

/** A short system prompt, without tool guidance, agent instructions, context files and skills. */
export async function buildFastModePrompt(sessionId: string): Promise<string> {
  const store = SystemConfigStore.getInstance()
  const workspaceSection = await orNothing(
    buildWorkspaceSection(sessionId),
    '⚠️ Fast 模式构建安全边界信息失败:',
  )
  const memory = await orNothing(getMemoryContent(sessionId), '⚠️ Fast 模式加载核心记忆失败:')
  const lines = [
    ...(workspaceSection ?? []),
    '## 身份信息',
    `你的名字: ${store.getTabConfig(sessionId)?.agentName || APP_NAME}`,
    `用户称呼: ${store.getNameConfig().userName}`,
    '## 模式',
    '当前处于 Fast 模式:已跳过详细工具指引和 Agent 指令,仅保留核心记忆和工作提示词。工具仍然可用。',
    ...(memory?.trim() ? ['## 核心记忆', memory] : []),
  ]
  // Drops empty entries, among them any that the workspace section brings as spacing. Blank lines
  // inside the memory stay, since it is a single entry.
  return lines.filter((line) => line !== '').join('\n')
}

async function orNothing<T>(part: Promise<T>, warning: string): Promise<T | undefined> {
  try {
    return await part
  } catch (error) {
    logger.warn(warning, error)
    return undefined
  }
}
