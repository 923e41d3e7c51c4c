import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getMemoryContent } from '#main/tools/memory-tool/memory-files.ts'
import { APP_NAME } from '#shared/constants/app-info.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { buildContextSection, loadContextFiles } from './context-files.ts'
import { buildWorkspaceSection } from './workspace-section.ts'

const logger = createLogger('Prompts')

/**
 * Everything that holds for the tab's agent from one message to the next. Nothing in it may depend on the time or on a
 * message: the model services reuse what they have computed for a prompt that begins with the same bytes.
 */
export async function buildSystemPrompt(tabId?: string): Promise<string> {
  const store = SystemConfigStore.getInstance()
  const agentName = (tabId && store.getTabConfig(tabId)?.agentName) || APP_NAME
  const sections = [
    ...(await orNothing(buildWorkspaceSection(tabId), '⚠️ 构建安全边界信息失败:')),
    '## 身份信息',
    `你的名字: ${agentName}`,
    `用户称呼: ${store.getNameConfig().userName}`,
    ...buildContextSection(loadContextFiles()),
    ...(await orNothing(buildMemorySection(tabId), '⚠️ 加载核心记忆失败:')),
  ]
  return sections.filter((line) => line !== '').join('\n')
}

async function buildMemorySection(tabId?: string): Promise<string[]> {
  const memory = await getMemoryContent(tabId)
  if (!memory.trim()) return []
  return [
    '## 核心记忆',
    '**重要提示**：以下是你与用户长期互动中积累的重要信息。请在对话中主动使用这些记忆：',
    '- 使用用户的名字和你的名字',
    '- 遵循用户的习惯和偏好',
    '- 避免重复之前的错误',
    '- 体现你对用户的了解和关注',
    memory,
  ]
}

async function orNothing(section: Promise<string[]>, warning: string): Promise<string[]> {
  try {
    return await section
  } catch (error) {
    logger.warn(warning, error)
    return []
  }
}
