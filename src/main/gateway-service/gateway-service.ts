/*
 * Forwards calls to the gateway, or to the session and tab managers reached through it, and adapts
 * arguments and results on the way. Single tabs and pages of history are picked here from the full
 * lists that come back. The configuration is the exception: it is gathered straight from the
 * config store. Errors are not caught, so they reach the caller.
 */
import { isDockerMode } from '#main/base/container.ts'
import type { CreateTabOptions, SendMessageOptions } from '#main/base/gateway.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { Gateway } from '#main/gateway/gateway.ts'
import type { HistoryOutput } from '#main/session/session-store.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import type { ModelConfig } from '#types/config.ts'
import type { UIMessage } from '#types/ui-message.ts'

/** What the transports other than the window use of the gateway, in the shapes that suit them. It keeps nothing itself. */
export class GatewayService {
  readonly gateway: Gateway

  constructor(gateway: Gateway) {
    this.gateway = gateway
  }

  getAllTabs(): AgentTab[] {
    return this.gateway.getAllTabs()
  }

  getTab(tabId: string): AgentTab | undefined {
    // Searches the full list at each call; an unknown id gives undefined.
    return this.getAllTabs().find(({ id }) => id === tabId)
  }

  /** Without a title the tab gets a name of its own. */
  createTab(
    title?: string,
    options: Pick<CreateTabOptions, 'apiCreated' | 'workPrompt' | 'workspaceDirs' | 'boundFolder'> = {},
  ): Promise<AgentTab> {
    // `||` rather than `??`, so that an empty string counts as no title too.
    return this.gateway.createTab({ ...options, title: title || undefined })
  }

  closeTab(tabId: string): Promise<void> {
    return this.gateway.closeTab(tabId)
  }

  updateTabActivity(tabId: string): void {
    this.gateway.updateTabActivity(tabId)
  }

  setTabFastMode(tabId: string, enabled: boolean): void {
    this.gateway.setTabFastMode(tabId, enabled)
  }

  updateSessionModelConfig(tabId: string, modelConfig: ModelConfig): boolean {
    return this.gateway.updateSessionModelConfig(tabId, modelConfig)
  }

  invalidateSessionSystemPrompt(tabId: string): void {
    this.gateway.invalidateSessionSystemPrompt(tabId)
  }

  notifyAgentGroupsUpdated(): void {
    this.gateway.notifyAgentGroupsUpdated()
  }

  handleSendMessage(
    tabId: string,
    content: string,
    clearHistory?: boolean,
    displayContent?: string,
    options?: SendMessageOptions,
  ): Promise<void> {
    // The gateway takes the content before the tab id. Both are strings, so a mix-up would still
    // compile. The two named fields come after the spread and override the same keys in `options`,
    // even when they are undefined.
    return this.gateway.handleSendMessage(content, tabId, { ...options, displayContent, clearHistory })
  }

  stopGeneration(tabId: string): Promise<void> {
    return this.gateway.handleStopGeneration(tabId)
  }

  executeDirectTool(tabId: string, toolName: string, args: unknown, signal?: AbortSignal) {
    return this.gateway.executeDirectTool(tabId, toolName, args, signal)
  }

  getDirectToolSummaries(tabId: string) {
    return this.gateway.getDirectToolSummaries(tabId)
  }

  /** The newest messages, or those right before the one whose id is given. */
  async getMessages(
    tabId: string,
    { limit, before }: { limit: number; before?: string },
  ): Promise<UIMessage[]> {
    const messages = await this.gateway.getSessionManager().loadUIMessages(tabId)
    // -1 stands for no `before` as well as for an id that isn't found, and both lead to the newest
    // messages. Index 0 is a real hit: nothing comes before the first message, so the page is
    // empty.
    const end = before ? messages.findIndex(({ id }) => id === before) : -1
    const earlier = end < 0 ? messages : messages.slice(0, end)
    // With ids 1 to 50, `before` 30 and a limit of 20, the slice holds 1 to 29 and this leaves 10
    // to 29. A limit of 0 needs its own case, because `slice(-0)` would return everything.
    return limit < 1 ? [] : earlier.slice(-limit)
  }

  /** Writes the whole history without holding it in memory. Answers the number of its messages. */
  streamMessages(tabId: string, output: HistoryOutput): Promise<number> {
    return this.gateway.getSessionManager().streamMessages(tabId, output)
  }

  getConfig() {
    const store = SystemConfigStore.getInstance()
    return {
      model: store.getModelConfig(),
      modelProfiles: store.getModelConfigProfiles(),
      imageToolProfiles: store.getImageToolConfigProfiles(),
      workspace: store.getWorkspaceSettings(),
      names: store.getNameConfig(),
      connectors: store.getAllConnectorConfigs(),
      videoToolProfiles: store.getVideoToolConfigProfiles(),
      webSearch: store.getWebSearchToolConfig(),
      mediaAnalysis: store.getMediaAnalysisToolConfig(),
      isDocker: isDockerMode(),
    }
  }

  checkAndSendWelcomeMessage(): Promise<void> {
    return this.gateway.getTabManager().checkAndSendWelcomeMessage()
  }
}
