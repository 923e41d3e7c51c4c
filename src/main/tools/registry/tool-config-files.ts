import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { isFile } from '#main/base/files.ts'
import { getUserHomeDir } from '#main/base/paths.ts'
import { safeJsonParse } from '#shared/utils/json.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { getToolRegistry, type ToolConfigEntry } from './tool-registry.ts'

const logger = createLogger('ToolLoader')

/** Reads what the user's file, and then the workspace's, say of plugins from files. The latter wins. */
export async function loadToolConfigs(workspaceDir: string): Promise<void> {
  for (const folder of [getUserHomeDir(), workspaceDir]) {
    const file = path.join(folder, '.korvane', 'tools-config.json')
    if (!isFile(file)) continue
    try {
      const entries = safeJsonParse<Record<string, ToolConfigEntry>>(await readFile(file, 'utf8'), {})
      for (const [id, entry] of Object.entries(entries)) getToolRegistry().setToolConfig(id, entry)
      logger.info(`✅ 加载工具配置: ${file}`)
    } catch (error) {
      logger.error(`❌ 加载工具配置失败: ${file}`, error)
    }
  }
}
