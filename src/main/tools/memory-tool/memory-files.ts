import { mkdir, readFile, realpath, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { replaceFile } from '#main/base/durable-files.ts'
import { inTurn } from '#main/base/in-turn.ts'
import { expandUserPath } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Memory Tool')

const MAIN_MEMORY_FILE = 'memory.md'
/** In UTF-16 units. */
export const MAX_MEMORY_LENGTH = 20_000

export const MEMORY_TEMPLATE = `# Korvane 核心记忆

## 角色
（暂无记录）

**说明**：智能体的特定专业角色（如法律专家、数据挖掘专家、前端开发专家等）。

## 用户习惯
（暂无记录）

**说明**：用户的偏好、使用习惯、工作流程、常用的 skill 或 tool 及其使用方式、用户需要的交互方式等。

## 错误总结
（暂无记录）

**说明**：之前遇到的错误和解决方案、Agent 出错并纠正后的经验教训。请避免重复相同的错误。

## 备忘事项
（暂无记录）

**说明**：用户希望记住的其他任何事物（不属于上述分类）。
`

function getMemoryDir(): string {
  return expandUserPath(SystemConfigStore.getInstance().getWorkspaceSettings().memoryDir)
}

/** The tab's own file when its row names one, else the main memory. The main tab always has that. */
export function getMemoryFilePath(tabId = MAIN_TAB_ID): string {
  const ownFile = tabId !== MAIN_TAB_ID && SystemConfigStore.getInstance().getTabConfig(tabId)?.memoryFile
  return path.join(getMemoryDir(), ownFile || MAIN_MEMORY_FILE)
}

/** A missing memory is made from the template. Any other failure is thrown: the real one must not be written over. */
export async function readMemory(tabId?: string): Promise<string> {
  return readMemoryFile(getMemoryFilePath(tabId))
}

async function readMemoryFile(file: string): Promise<string> {
  try {
    return await readFile(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
  }
  await mkdir(path.dirname(file), { recursive: true })
  try {
    await writeFile(file, MEMORY_TEMPLATE, { flag: 'wx' })
    return MEMORY_TEMPLATE
  } catch (error) {
    // Somebody else made it meanwhile.
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return readFile(file, 'utf8')
    throw error
  }
}

/**
 * Changes of one memory run one after another, from reading it to writing it. The file is chosen at once: a tab that is
 * closed meanwhile must not hand its memory to the main one.
 */
export async function changeMemory(
  tabId: string | undefined,
  change: (memory: string) => Promise<string>,
): Promise<void> {
  const file = getMemoryFilePath(tabId)
  await inTurn(file, async () => {
    const memory = await readMemoryFile(file)
    const changed = await change(memory)
    if (changed !== memory) await replaceMemoryFile(file, changed)
  })
}

export async function writeMemory(content: string, tabId?: string): Promise<void> {
  const file = getMemoryFilePath(tabId)
  await inTurn(file, () => replaceMemoryFile(file, content))
}

async function replaceMemoryFile(file: string, content: string): Promise<void> {
  if (content.length > MAX_MEMORY_LENGTH) {
    logger.warn(`⚠️ 记忆内容过长: ${content.length}，已截断至 ${MAX_MEMORY_LENGTH}`)
  }
  await mkdir(path.dirname(file), { recursive: true })
  // The user may keep it elsewhere, with a link in its place.
  const place = await realpath(file).catch(() => file)
  await replaceFile(place, content.slice(0, MAX_MEMORY_LENGTH), true)
}

/** A new agent inherits nothing of the main memory. */
export async function createTabMemoryFile(_tabId: string, fileName: string): Promise<void> {
  const file = path.join(getMemoryDir(), fileName)
  await inTurn(file, () => replaceMemoryFile(file, MEMORY_TEMPLATE))
}

/** Another agent's memory becomes that of the named file. */
export async function copyMemory(sourceTabId: string, fileName: string): Promise<void> {
  const memory = await readFile(getMemoryFilePath(sourceTabId), 'utf8')
  const file = path.join(getMemoryDir(), fileName)
  await inTurn(file, () => replaceMemoryFile(file, memory))
}

/** Never fails, so that closing a tab always goes on. */
export async function deleteTabMemoryFile(tabId: string, fileName?: string | null): Promise<void> {
  try {
    const name = fileName || SystemConfigStore.getInstance().getTabConfig(tabId)?.memoryFile
    if (name) await rm(path.join(getMemoryDir(), name), { force: true })
  } catch (error) {
    logger.error('删除记忆文件失败:', error)
  }
}

/** The memory as the system prompt carries it. Never fails: an unreadable one counts as empty there. */
export async function getMemoryContent(sessionId?: string): Promise<string> {
  try {
    return await readMemory(sessionId)
  } catch (error) {
    logger.error('读取记忆失败:', error)
    return MEMORY_TEMPLATE
  }
}
