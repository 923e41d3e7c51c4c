import type { KorvaneBridge } from '#types/bridge.ts'
import type { ModelConfigDraft, RecentFileAction } from '#types/config.ts'
import type { WindowAnswer } from '#types/operations.ts'
import type { ConfigDocument } from './config-document.ts'
import { desktopMembers } from './desktop-members.ts'
import { getBridge, isDesktopMode } from './host.ts'
import { webMembers } from './web/web-members.ts'

/** These functions of the bridge are for the desktop's own dialogs, or the client has others for them. */
type BridgeOnly =
  | 'getNameConfig'
  | 'saveAgentName'
  | 'saveUserName'
  | 'showSaveDialog'
  | 'showOpenZipDialog'
  | 'getPathForFile'

type BridgeMembers = Omit<KorvaneBridge, BridgeOnly | 'taskMonitor' | keyof OwnMembers>

export type Unsubscribe = () => void

export interface UpdateInfo {
  version: string
  [field: string]: unknown
}

export interface AgentImportRequest {
  /** The archive's path, in the desktop. */
  zipPath?: string
  /** The archive itself in Base64, in a browser. */
  zipData?: string
  fileName?: string
  password?: string
}

/** The members that aren't the bridge's functions of the same name. */
export interface OwnMembers {
  getConfig(): Promise<ConfigDocument>
  updateConfig(partial: Partial<ConfigDocument>): Promise<unknown>
  /** The desktop's answer lies in `data`: see `unwrapResultData`. */
  getModelConfig(): Promise<WindowAnswer<'model-config:get'>>
  saveModelConfig(config: ModelConfigDraft): Promise<WindowAnswer<'model-config:save'>>
  /** Takes an image of any kind that the page can show. */
  copyImage(imageData: string): Promise<WindowAnswer<'image:copy'>>
  importAgent(request: AgentImportRequest): Promise<WindowAnswer<'tab:import-agent'>>
  importSkillZip(zipPath: string, zipData?: string, fileName?: string): Promise<WindowAnswer<'skill-manager'>>
  knowledgeCreateGroup(
    name: string,
    description?: string,
  ): Promise<WindowAnswer<'knowledge-base:create-group'>>
  /** The action is `write` unless given. */
  addRecentFile(
    tabId: string,
    filePath: string,
    action?: RecentFileAction,
  ): Promise<WindowAnswer<'file-drawer:add-recent-file'>>
  /** Those of all connectors. */
  connectorGetPairingRecords(): Promise<WindowAnswer<'connector:get-pairing-records'>>
  agentApiGetInfo(): Promise<WindowAnswer<'agent-api:get-info'>>

  checkForUpdates(): Promise<{ isUpdateAvailable: boolean; updateInfo?: UpdateInfo } | null>
  downloadUpdate(): Promise<void>
  installUpdate(): Promise<void>
  onUpdateAvailable(listener: (info: UpdateInfo) => void): Unsubscribe
  onUpdateNotAvailable(listener: (info: Partial<UpdateInfo>) => void): Unsubscribe
  onUpdateDownloadProgress(listener: (progress: { percent: number }) => void): Unsubscribe
  onUpdateDownloaded(listener: () => void): Unsubscribe
  onUpdateError(listener: (error: { message: string }) => void): Unsubscribe

  /** Only a page in a browser logs in. */
  login(password: string): Promise<unknown>
  logout(): void
  isAuthenticated(): boolean
  createWebSocket(): WebSocket | undefined
  subscribeTab(tabId: string): void
  _registerWebEvent(type: string, listener: (message: unknown) => void): Unsubscribe
  /** The login was used elsewhere. Never in the desktop. */
  onSessionKicked(listener: (message: unknown) => void): Unsubscribe
}

/** The page's only way to the host: the bridge in the desktop, the web service in a browser. */
export type ApiClient = BridgeMembers & OwnMembers

export const ApiClient = new Proxy({} as ApiClient, {
  get(_, name: string) {
    if (!isDesktopMode()) return Reflect.get(webMembers, name)
    const member = Reflect.get(desktopMembers, name) ?? Reflect.get(getBridge(), name)
    // A bridge may lack an event; then it never comes.
    return member ?? (name.startsWith('on') ? () => () => {} : undefined)
  },
})
