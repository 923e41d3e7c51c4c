import type { AgentTool } from '#main/agent-loop/contract.ts'
import type { SystemConfigStore } from '#main/database/system-config-store.ts'
import { localizeToolResult } from '#main/tools/tool-result-localizer.ts'
import { runWithPathSecuritySession } from '#main/utils/path-security.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { TOOL_NAMES } from '#types/tool-names.ts'
import { CHAT_PLATFORMS, hasEnabledConnectorPlatform } from './connected-platforms.ts'
import { loadToolConfigs } from './tool-config-files.ts'
import type { ToolPluginOptions } from './tool-interface.ts'
import { TOOL_LIST, type ToolListRow, type ToolSetting } from './tool-list.ts'

const logger = createLogger('ToolLoader')

/** Builds the list of one tab's tools. */
export class ToolLoader {
  readonly #tab: Pick<ToolPluginOptions, 'workspaceDir' | 'sessionId' | 'getCurrentModelConfig'>
  readonly #list: readonly ToolListRow[]

  constructor(
    workspaceDir: string,
    sessionId: string,
    getCurrentModelConfig?: ToolPluginOptions['getCurrentModelConfig'],
    list = TOOL_LIST,
  ) {
    this.#tab = { workspaceDir, sessionId, getCurrentModelConfig }
    this.#list = list
  }

  /** The tab's tools, whose calls are bound to the tab's path checks and answer in the user's language. */
  async loadAllTools(configStore?: SystemConfigStore): Promise<AgentTool[]> {
    logger.info('📦 开始加载工具...')
    await loadToolConfigs(this.#tab.workspaceDir)
    const tools = await this.loadTools(configStore)
    logger.info(`📦 工具加载完成: 共 ${tools.length} 个工具`)
    logger.info(`   工具列表: ${tools.map(({ name }) => name).join(', ')}`)
    const getLanguage = () => configStore?.getAppSetting('language') ?? 'zh'
    return tools.map((tool) => bindToTab(localizeToolResult(tool, getLanguage), this.#tab.sessionId))
  }

  /** A plugin that fails ends the list: what was made before it is what the tab gets. */
  async loadTools(configStore?: SystemConfigStore): Promise<AgentTool[]> {
    const options: ToolPluginOptions = { ...this.#tab, configStore }
    const setting = readSetting(options)
    const tools: AgentTool[] = []
    try {
      for (const { plugin, isAvailable } of this.#list) {
        if (isAvailable && !isAvailable(setting)) continue
        tools.push(...[await plugin.create(options)].flat())
      }
    } catch (error) {
      logger.error('❌ 加载内置工具失败:', error)
    }
    return filterApiToolsByConnector(tools, setting.isConnected('feishu'))
  }
}

function readSetting(options: ToolPluginOptions): ToolSetting {
  const { configStore } = options
  const switchedOff = new Set(configStore?.getDisabledTools())
  const connected = new Set(
    CHAT_PLATFORMS.filter((platform) => hasEnabledConnectorPlatform(configStore, platform)),
  )
  return {
    ...options,
    isSwitchedOn: (toolName) => !switchedOff.has(toolName),
    isConnected: (platform) => connected.has(platform),
  }
}

const FEISHU_PAIRING_TOOLS = new Set<string>([
  TOOL_NAMES.API_GET_PAIRING_RECORDS,
  TOOL_NAMES.API_APPROVE_PAIRING,
  TOOL_NAMES.API_REJECT_PAIRING,
])

/** Without Feishu there is nobody to pair with. */
export function filterApiToolsByConnector(tools: AgentTool[], isFeishuConnected: boolean): AgentTool[] {
  return isFeishuConnected ? tools : tools.filter(({ name }) => !FEISHU_PAIRING_TOOLS.has(name))
}

function bindToTab(tool: AgentTool, sessionId: string): AgentTool {
  return { ...tool, execute: (...call) => runWithPathSecuritySession(sessionId, () => tool.execute(...call)) }
}
