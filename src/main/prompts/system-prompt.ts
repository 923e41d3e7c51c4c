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
  return joinLines([
    ...(await buildOpening(tabId, '⚠️ 构建安全边界信息失败:')),
    ...buildContextSection(loadContextFiles()),
    ...(await orNothing(buildMemorySection(tabId, MEMORY_ADVICE), '⚠️ 加载核心记忆失败:')),
  ])
}

/** A short system prompt, without tool guidance, agent instructions, context files and skills. */
export async function buildFastModePrompt(tabId: string): Promise<string> {
  return joinLines([
    ...(await buildOpening(tabId, '⚠️ Fast 模式构建安全边界信息失败:')),
    '## 模式',
    '当前处于 Fast 模式:已跳过详细工具指引和 Agent 指令,仅保留核心记忆和工作提示词。工具仍然可用。',
    ...(await orNothing(buildMemorySection(tabId), '⚠️ Fast 模式加载核心记忆失败:')),
  ])
}

const joinLines = (lines: string[]) => lines.filter((line) => line !== '').join('\n')

/** Where the agent may work, and who speaks with whom. */
async function buildOpening(tabId: string | undefined, warning: string): Promise<string[]> {
  const store = SystemConfigStore.getInstance()
  const agentName = (tabId && store.getTabConfig(tabId)?.agentName) || APP_NAME
  return [
    ...(await orNothing(buildWorkspaceSection(tabId), warning)),
    '## 身份信息',
    `你的名字: ${agentName}`,
    `用户称呼: ${store.getNameConfig().userName}`,
  ]
}

const MEMORY_ADVICE = [
  '**重要提示**：以下是你与用户长期互动中积累的重要信息。请在对话中主动使用这些记忆：',
  '- 使用用户的名字和你的名字',
  '- 遵循用户的习惯和偏好',
  '- 避免重复之前的错误',
  '- 体现你对用户的了解和关注',
]

async function buildMemorySection(tabId?: string, advice: string[] = []): Promise<string[]> {
  const memory = await getMemoryContent(tabId)
  return memory.trim() ? ['## 核心记忆', ...advice, memory] : []
}

async function orNothing(section: Promise<string[]>, warning: string): Promise<string[]> {
  try {
    return await section
  } catch (error) {
    logger.warn(warning, error)
    return []
  }
}
