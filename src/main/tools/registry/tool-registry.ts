import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { isDirectory } from '#main/base/files.ts'
import { createSlot } from '#main/base/slot.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ToolPlugin, ToolPluginOptions } from './tool-interface.ts'

const logger = createLogger('ToolRegistry')

/** What a tools-config file says of one plugin. */
export interface ToolConfigEntry {
  enabled?: boolean
  /** Handed to the plugin's `create`. */
  config?: unknown
}

export interface ToolLoadResult {
  plugin: ToolPlugin
  /** Empty unless the plugin was loaded. */
  tools: AgentTool[]
  status: 'loaded' | 'disabled' | 'error'
  error?: string
}

export interface ToolListEntry
  extends Pick<ToolPlugin['metadata'], 'id' | 'name' | 'description' | 'version' | 'category'> {
  enabled: boolean
}

const slot = createSlot<ToolRegistry>('tool registry')

export function getToolRegistry(): ToolRegistry {
  const registry = slot.get() ?? new ToolRegistry()
  slot.set(registry)
  return registry
}

/** Tool plugins from files, and what the tools-config files say of them. The built-in tools don't depend on it. */
export class ToolRegistry {
  readonly #plugins = new Map<string, ToolPlugin>()
  readonly #loadedTools = new Map<string, AgentTool[]>()
  readonly #toolConfigs = new Map<string, ToolConfigEntry>()

  /** Takes the place of an earlier plugin with the same id. */
  register(plugin: ToolPlugin): void {
    const { id, name } = plugin.metadata
    if (this.#plugins.has(id)) logger.warn(`⚠️ 工具 ${id} 已注册，将被覆盖`)
    this.#plugins.set(id, plugin)
    logger.info(`✅ 工具已注册: ${id} (${name})`)
  }

  /** Runs the code of every module in the folder, with the rights of the host. A module that fails stops no other. */
  async loadFromDirectory(folder: string, options: ToolPluginOptions): Promise<ToolLoadResult[]> {
    if (!isDirectory(folder)) {
      logger.warn(`⚠️ 工具目录不存在: ${folder}`)
      return []
    }
    logger.info(`📂 扫描工具目录: ${folder}`)
    const results: ToolLoadResult[] = []
    try {
      for (const entry of await readdir(folder, { withFileTypes: true })) {
        if (!entry.isFile() || !isPluginFile(entry.name)) continue
        const file = path.join(folder, entry.name)
        const result = await this.loadToolFromPath(file, options).catch((error) => createFailure(file, error))
        if (result) results.push(result)
      }
    } catch (error) {
      logger.error(`❌ 扫描工具目录失败: ${folder}`, error)
    }
    return results
  }

  /** Answers nothing for a module without a plugin. */
  async loadToolFromPath(file: string, options: ToolPluginOptions): Promise<ToolLoadResult | undefined> {
    try {
      const module = await import(pathToFileURL(file).href)
      const plugin: ToolPlugin | undefined = module.default ?? module.plugin ?? module.toolPlugin
      if (!plugin?.metadata || !plugin.create) {
        logger.warn(`⚠️ ${file} 不是有效的工具插件`)
        return undefined
      }
      this.register(plugin)
      return await this.#createTools(plugin, options)
    } catch (error) {
      logger.error(`❌ 加载工具失败: ${file}`, error)
      throw error
    }
  }

  async #createTools(plugin: ToolPlugin, options: ToolPluginOptions): Promise<ToolLoadResult> {
    const { id } = plugin.metadata
    const entry = this.#toolConfigs.get(id)
    if (entry && !entry.enabled) {
      logger.info(`⏭️ 工具已禁用: ${id}`)
      return { plugin, tools: [], status: 'disabled' }
    }
    await plugin.initialize?.(options)
    const tools = [await plugin.create({ ...options, config: entry?.config })].flat()
    this.#loadedTools.set(id, tools)
    logger.info(`✅ 工具已加载: ${id} (${tools.length} 个工具)`)
    return { plugin, tools, status: 'loaded' }
  }

  getAllTools(): AgentTool[] {
    return [...this.#loadedTools.values()].flat()
  }

  getPlugin(id: string): ToolPlugin | undefined {
    return this.#plugins.get(id)
  }

  getTools(id: string): AgentTool[] | undefined {
    return this.#loadedTools.get(id)
  }

  setToolConfig(id: string, entry: ToolConfigEntry): void {
    this.#toolConfigs.set(id, entry)
  }

  getToolConfig(id: string): ToolConfigEntry | undefined {
    return this.#toolConfigs.get(id)
  }

  /** Forgets the plugins and their tools, not what the tools-config files say. */
  async cleanup(): Promise<void> {
    logger.info('🔄 清理工具...')
    for (const [id, plugin] of this.#plugins) {
      try {
        await plugin.cleanup?.()
      } catch (error) {
        logger.error(`❌ 清理工具失败: ${id}`, error)
      }
    }
    this.#plugins.clear()
    this.#loadedTools.clear()
    logger.info('✅ 工具清理完成')
  }

  getToolList(): ToolListEntry[] {
    return [...this.#plugins.values()].map(({ metadata: { id, name, description, version, category } }) => {
      const enabled = this.#toolConfigs.get(id)?.enabled !== false
      return { id, name, description, version, category, enabled }
    })
  }
}

function isPluginFile(name: string): boolean {
  return /\.[cm]?[jt]s$/.test(name) && !/\.(?:test|spec)\.|\.d\.[cm]?ts$/.test(name)
}

function createFailure(file: string, error: unknown): ToolLoadResult {
  const name = path.basename(file)
  return {
    plugin: {
      metadata: { id: name, name, description: '加载失败', version: '0.0.0' },
      create: () => [],
    },
    tools: [],
    status: 'error',
    error: getErrorMessage(error),
  }
}
