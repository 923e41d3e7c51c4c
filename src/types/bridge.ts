import type { EventName, OperationName } from './channels.ts'
import type { WorkspaceSettings } from './config.ts'
import type { EventPayload } from './event-payloads.ts'
import type { ManagerRequest } from './operations/managers.ts'
import type { OperationInput, WindowAnswer } from './operations.ts'

type Call = readonly [OperationName, ...string[]]

type NeededFields<Input> = {
  [Field in keyof Input]-?: undefined extends Input[Field] ? never : Field
}[keyof Input]

/** A row as it is when it names fields that its operation knows, and all that it needs; else what is wrong with it. */
type CheckedCall<Row, HasOwnParameters> = Row extends readonly [
  infer Name extends OperationName,
  ...infer Fields extends string[],
]
  ? [Exclude<Fields[number], keyof OperationInput<Name>>] extends [never]
    ? HasOwnParameters extends true
      ? Row
      : [Exclude<NeededFields<OperationInput<Name>>, Fields[number]>] extends [never]
        ? Row
        : `${Exclude<NeededFields<OperationInput<Name>>, Fields[number]> & string} is missing`
    : `${Exclude<Fields[number], keyof OperationInput<Name>>} is no field of the input`
  : never

type CheckedCalls<Calls> = {
  [Name in keyof Calls]: CheckedCall<Calls[Name], Name extends keyof OwnParameters ? true : false>
}

// Each row is compared with its own operation alone: one union of all possible rows costs the compiler minutes.
const checkCalls = <const Calls extends Record<string, Call>>(calls: Calls & CheckedCalls<Calls>): Calls =>
  calls

/**
 * The functions through which the page calls the host: each one's operation, then its parameters, which are fields of
 * the operation's input. `OwnParameters` names those that send something else.
 */
export const BRIDGE_CALLS = checkCalls({
  sendMessage: ['message:send'],
  stopGeneration: ['message:stop', 'sessionId'],
  deleteMessageRound: ['message:delete-round', 'sessionId', 'roundN'],

  skillManager: ['skill-manager'],
  mcpManage: ['mcp:manage'],
  mcpStore: ['mcp:store'],
  invalidateSystemPrompts: ['system-prompt:invalidate'],
  scheduledTask: ['scheduled-task'],
  checkEnvironment: ['environment-check', 'action'],

  whisperTranscribe: ['whisper:transcribe'],
  whisperRequestMicrophoneAccess: ['whisper:request-microphone-access'],
  whisperGetStatus: ['whisper:get-status'],
  whisperDownloadModel: ['whisper:download-model'],
  whisperSetModel: ['whisper:set-model', 'model'],

  getWorkspaceSettings: ['workspace:get-settings'],
  getDefaultWorkspaceSettings: ['workspace:get-default-settings'],
  saveWorkspaceSettings: ['workspace:save-settings'],
  addSkillDir: ['workspace:add-skill-dir', 'dir'],
  removeSkillDir: ['workspace:remove-skill-dir', 'dir'],
  setDefaultSkillDir: ['workspace:set-default-skill-dir', 'dir'],
  addWorkspaceDir: ['workspace:add-workspace-dir', 'dir'],
  removeWorkspaceDir: ['workspace:remove-workspace-dir', 'dir'],

  knowledgeListGroups: ['knowledge-base:list-groups'],
  knowledgeGetOperationStatus: ['knowledge-base:get-operation-status'],
  knowledgeCreateGroup: ['knowledge-base:create-group', 'name', 'description'],
  knowledgeUpdateGroup: ['knowledge-base:update-group', 'groupId', 'updates', 'sessionId'],
  knowledgeDeleteGroup: ['knowledge-base:delete-group', 'groupId'],
  knowledgeListDocuments: ['knowledge-base:list-documents', 'groupId'],
  knowledgeGetDocument: ['knowledge-base:get-document', 'groupId', 'documentId'],
  knowledgeReadSource: ['knowledge-base:read-source', 'groupId', 'documentId'],
  knowledgeOpenOriginalInFolder: ['knowledge-base:open-original-in-folder', 'groupId', 'documentId'],
  knowledgeIngestFiles: ['knowledge-base:ingest-files', 'filePaths', 'groupId', 'sessionId'],
  knowledgeGetImportTask: ['knowledge-base:get-import-task', 'importId'],
  knowledgeCancelImport: ['knowledge-base:cancel-import', 'importId'],
  knowledgeDeleteDocument: ['knowledge-base:delete-document', 'groupId', 'documentId', 'sessionId'],
  knowledgeDeleteDocuments: ['knowledge-base:delete-documents', 'groupId', 'documentIds', 'sessionId'],
  knowledgeMoveDocument: [
    'knowledge-base:move-document',
    'groupId',
    'documentId',
    'targetGroupId',
    'sessionId',
  ],
  knowledgeMoveDocuments: ['knowledge-base:move-documents', 'items', 'targetGroupId', 'sessionId'],
  knowledgeUpdateDocument: ['knowledge-base:update-document', 'groupId', 'documentId', 'sessionId'],

  readImage: ['image:read'],
  saveImageAs: ['image:save-as', 'imageData', 'fileName'],
  copyImage: ['image:copy', 'imageData'],
  openPath: ['shell:open-path', 'filePath'],
  showItemInFolder: ['shell:show-item-in-folder', 'filePath'],
  selectFolder: ['dialog:select-folder'],
  showSaveDialog: ['dialog:save-file', 'defaultName'],
  showOpenZipDialog: ['dialog:open-zip'],
  uploadImage: ['image:upload', 'name', 'dataUrl', 'size'],
  uploadFile: ['file:upload', 'name', 'dataUrl', 'size', 'type'],
  deleteTempFile: ['file:delete-temp', 'path'],

  getTabBoundFolder: ['file-drawer:get-bound-folder', 'tabId'],
  setTabBoundFolder: ['file-drawer:set-bound-folder', 'tabId', 'boundFolder'],
  fileDrawerReadDir: ['file-drawer:read-dir', 'dirPath', 'tabId'],
  fileDrawerCheckFile: ['file-drawer:check-file', 'filePath', 'tabId'],
  fileDrawerReadFile: ['file-drawer:read-file', 'filePath', 'maxSize', 'tabId'],
  fileDrawerRename: ['file-drawer:rename', 'oldPath', 'newName', 'tabId'],
  fileDrawerCopy: ['file-drawer:copy', 'filePath', 'tabId'],
  fileDrawerDelete: ['file-drawer:delete', 'filePath', 'tabId'],
  fileDrawerSaveFile: ['file-drawer:save-file', 'filePath', 'content', 'tabId'],
  getRecentFiles: ['file-drawer:get-recent-files', 'tabId'],
  addRecentFile: ['file-drawer:add-recent-file', 'tabId', 'filePath', 'action'],
  deleteRecentFile: ['file-drawer:delete-recent-file', 'id'],
  clearRecentFiles: ['file-drawer:clear-recent-files', 'tabId'],

  agentApiGetInfo: ['agent-api:get-info'],
  agentApiFetchReadme: ['agent-api:fetch-readme'],
  agentApiRefreshToken: ['agent-api:refresh-token'],

  getVideoToolConfigProfiles: ['video-tool-config:profiles:get'],
  saveVideoToolConfigProfiles: ['video-tool-config:profiles:save', 'profiles'],
  getTabSelectedVideoToolConfig: ['tab:get-selected-video-tool-config', 'tabId'],
  setTabSelectedVideoToolConfig: ['tab:set-selected-video-tool-config', 'tabId', 'selectedVideoToolConfigId'],
  getImageToolConfigProfiles: ['image-tool-config:profiles:get'],
  saveImageToolConfigProfiles: ['image-tool-config:profiles:save', 'profiles'],
  getTabSelectedImageToolConfig: ['tab:get-selected-image-tool-config', 'tabId'],
  setTabSelectedImageToolConfig: ['tab:set-selected-image-tool-config', 'tabId', 'selectedImageToolConfigId'],
  getWebSearchToolConfig: ['tool-config:web-search:get'],
  saveWebSearchToolConfig: ['tool-config:web-search:save', 'config'],
  getMediaAnalysisToolConfig: ['tool-config:media-analysis:get'],
  saveMediaAnalysisToolConfig: ['tool-config:media-analysis:save', 'config'],
  getDisabledTools: ['tool-config:disabled:get'],
  saveDisabledTools: ['tool-config:disabled:save', 'disabledTools'],
  launchChromeWithDebug: ['browser:launch-chrome-with-debug', 'port'],

  getNameConfig: ['name-config:get'],
  getTabAgentName: ['name-config:get-tab-agent-name', 'tabId'],
  saveAgentName: ['name-config:save-agent-name', 'agentName'],
  saveUserName: ['name-config:save-user-name', 'userName'],
  saveAppSetting: ['app-setting:save', 'key', 'value'],
  getAppSetting: ['app-setting:get', 'key'],

  createTab: ['tab:create', 'title'],
  closeTab: ['tab:close', 'tabId'],
  getAllTabs: ['tab:get-all'],
  switchTab: ['tab:switch'],
  renameTab: ['tab:rename', 'tabId', 'title'],
  getTabWorkPrompt: ['tab:get-work-prompt', 'tabId'],
  setTabWorkPrompt: ['tab:set-work-prompt', 'tabId', 'workPrompt'],
  getTabFastMode: ['tab:get-fast-mode', 'tabId'],
  setTabFastMode: ['tab:set-fast-mode', 'tabId', 'fastMode'],
  getTabSkillWhitelist: ['tab:get-skill-whitelist', 'tabId'],
  setTabSkillWhitelist: ['tab:set-skill-whitelist', 'tabId', 'whitelist'],
  getTabWorkspaceDirs: ['tab:get-workspace-dirs', 'tabId'],
  setTabWorkspaceDirs: ['tab:set-workspace-dirs', 'tabId', 'dirs'],
  getTabSecurityBoundary: ['tab:get-security-boundary', 'tabId'],
  setTabFullAccess: ['tab:set-full-access', 'tabId', 'fullAccess'],
  saveTabSortOrder: ['tab:save-sort-order', 'tabOrders'],
  duplicateTab: ['tab:duplicate', 'tabId'],
  exportAgent: ['tab:export-agent'],
  importAgent: ['tab:import-agent', 'zipPath', 'password'],
  getTabReplyMode: ['tab:get-reply-mode', 'tabId'],
  setTabReplyMode: ['tab:set-reply-mode', 'tabId', 'replyMode'],

  getPendingTaskNotificationTab: ['task-notification:get-pending-tab'],
  acknowledgeTaskNotificationOpenTab: ['task-notification:ack-open-tab', 'tabId'],
  getUnreadTaskCompletionTabs: ['task-completion:unread-get'],
  acknowledgeTaskCompletionUnread: ['task-completion:unread-ack', 'tabId'],

  connectorGetAll: ['connector:get-all'],
  connectorGetConfig: ['connector:get-config', 'connectorId'],
  connectorSaveConfig: ['connector:save-config', 'connectorId', 'config'],
  connectorStart: ['connector:start', 'connectorId'],
  connectorStop: ['connector:stop', 'connectorId'],
  connectorHealthCheck: ['connector:health-check', 'connectorId'],
  connectorGetPairingRecords: ['connector:get-pairing-records', 'connectorId'],
  connectorApprovePairing: ['connector:approve-pairing', 'pairingCode'],
  connectorSetAdminPairing: ['connector:set-admin-pairing', 'connectorId', 'userId', 'isAdmin'],
  connectorDeletePairing: ['connector:delete-pairing', 'connectorId', 'userId'],
  connectorCreateWechat: ['connector:create-wechat'],
  connectorRemoveWechat: ['connector:remove-wechat', 'connectorId'],
  connectorCreateWecom: ['connector:create-wecom'],
  connectorRemoveWecom: ['connector:remove-wecom', 'connectorId'],
  connectorCreateFeishu: ['connector:create-feishu'],
  connectorRemoveFeishu: ['connector:remove-feishu', 'connectorId'],
  connectorCreateDingtalk: ['connector:create-dingtalk'],
  connectorRemoveDingtalk: ['connector:remove-dingtalk', 'connectorId'],
  connectorDirectReply: ['connector:direct-reply', 'tabId', 'content'],
  connectorGetKfList: ['connector:get-kf-list'],
  connectorGetKfUrl: ['connector:get-kf-url', 'openKfId', 'scene'],
  connectorAddKfAccount: ['connector:add-kf-account', 'name', 'avatarPath'],
  connectorDelKfAccount: ['connector:del-kf-account', 'openKfId'],
  connectorUpdateKfAccount: ['connector:update-kf-account', 'openKfId', 'name', 'avatarPath'],
  connectorSaveKfWelcome: ['connector:save-kf-welcome', 'openKfId', 'welcome'],
  connectorGetKfWelcome: ['connector:get-kf-welcome', 'openKfId'],
  connectorSaveWorkPrompt: ['connector:save-work-prompt', 'settingKey', 'workPrompt', 'connectorId'],
  connectorSaveKfWorkspaceDirs: ['connector:save-kf-workspace-dirs', 'settingKey', 'connectorId', 'dirs'],
  connectorGetKfWorkspaceDirs: ['connector:get-kf-workspace-dirs', 'settingKey'],

  getModelConfigProfiles: ['model-config:profiles:get'],
  saveModelConfigProfiles: ['model-config:profiles:save', 'profiles'],
  tryModelConfig: ['model-config:try', 'config'],
  setTabSelectedModelConfig: ['tab:set-selected-model-config', 'tabId', 'selectedModelConfigId'],
  getTabSelectedModelConfig: ['tab:get-selected-model-config', 'tabId'],
  getModelProviderRouting: ['model-config:get-provider-routing', 'modelId'],
  saveModelProviderRouting: [
    'model-config:save-provider-routing',
    'modelId',
    'providerOrder',
    'allowFallbacks',
  ],

  getTokenUsage: ['token-usage:get', 'startDate', 'endDate'],
  resetTokenUsage: ['token-usage:reset', 'modelId'],
  getImageUsage: ['image-usage:get', 'startDate', 'endDate'],
  getVideoUsage: ['video-usage:get', 'startDate', 'endDate'],
  getImageQuotaStatus: ['image-quota:get-status'],
  getVideoQuotaStatus: ['video-quota:get-status'],
  getModelQuotaStatus: ['model-quota:get-status'],
  refreshQuota: ['quota:refresh', 'type', 'suffix'],
})

/** The functions through which the page follows the host's events. */
export const BRIDGE_EVENTS = {
  onMessageStream: 'message:stream',
  onMessageError: 'message:error',
  onExecutionStepUpdate: 'message:execution-step-update',
  onLoadingStatus: 'loading-status',
  onClearAllMessages: 'message:clear-all',
  onTabCreated: 'tab:created',
  onTabUpdated: 'tab:updated',
  onTabFastModeChanged: 'tab:fast-mode-changed',
  onTabHistoryLoaded: 'tab:history-loaded',
  onTabMessagesCleared: 'tab:messages-cleared',
  onClearChat: 'command:clear-chat',
  onTaskNotificationOpenTab: 'task-notification:open-tab',
  onTaskCompletionUnread: 'task-completion:unread',
  onNameConfigUpdate: 'name-config:updated',
  onModelConfigUpdate: 'model-config:updated',
  onPendingCountUpdate: 'connector:pending-count-updated',
  onWechatQrCode: 'wechat:qr-code',
  onWhisperDownloadProgress: 'whisper:download-progress',
  onWhisperModelChanged: 'whisper:model-changed',
  taskMonitor: {
    onMainTaskCreated: 'task-monitor:main-task-created',
    onMainTaskUpdated: 'task-monitor:main-task-updated',
    onSubTaskAdded: 'task-monitor:sub-task-added',
    onSubTaskUpdated: 'task-monitor:sub-task-updated',
    onTasksCleared: 'task-monitor:tasks-cleared',
  },
} as const

type BridgeCalls = typeof BRIDGE_CALLS
export type BridgeFunction = keyof BridgeCalls

/** The functions that make their operation's input in a way of their own, and their parameters. */
interface OwnParameters {
  sendMessage: [content: string, sessionId?: string, displayContent?: string, options?: MessageOptions]
  skillManager: [request: ManagerRequest]
  mcpManage: [request: ManagerRequest]
  mcpStore: [request: ManagerRequest]
  scheduledTask: [request: ManagerRequest]
  saveWorkspaceSettings: [settings: WorkspaceSettings]
  whisperTranscribe: [audioData: Float32Array<ArrayBuffer>, language?: string]
  exportAgent: [tabId: string, skillNames: string[], options?: ExportOptions]
  readImage: [path: string, userSelected?: boolean, tabId?: string]
  switchTab: [tabId: string, options?: { loadHistory?: boolean; activate?: boolean }]
  connectorCreateWechat: []
  connectorCreateWecom: []
  connectorCreateFeishu: []
  connectorCreateDingtalk: []
}

export type OwnInputs = {
  [Name in keyof OwnParameters]: (...values: OwnParameters[Name]) => OperationInput<BridgeCalls[Name][0]>
}

export interface MessageOptions {
  /** The message joins the turn that runs instead of waiting for its end. */
  isSupplementary?: boolean
  userMessageId?: string
  attachmentPaths?: string[]
}

export interface ExportOptions {
  includeMemory?: boolean
  includeHistory?: boolean
  includeProjectDirectory?: boolean
  password?: string
  savePath?: string
}

/** Only parameters at the end can be left out. */
type FieldTypes<Input, Fields, Following extends unknown[] = []> = Fields extends readonly [
  ...infer Rest,
  infer Last extends keyof Input,
]
  ? FieldTypes<
      Input,
      Rest,
      [undefined, []] extends [Input[Last], Following]
        ? [Input[Last]?, ...Following]
        : [Input[Last], ...Following]
    >
  : Following

type BridgeParameters<Name extends BridgeFunction> = Name extends keyof OwnParameters
  ? OwnParameters[Name]
  : BridgeCalls[Name] extends readonly [infer Operation extends OperationName, ...infer Fields]
    ? FieldTypes<OperationInput<Operation>, Fields>
    : never

type Subscriptions<Events> = {
  readonly [Name in keyof Events]: Events[Name] extends EventName
    ? (listener: (payload: EventPayload<Events[Name]>) => void) => () => void
    : Subscriptions<Events[Name]>
}

/** The page's global `korvane`. Its calls fail when the host's handler throws. */
export type KorvaneBridge = {
  readonly [Name in BridgeFunction]: (
    ...values: BridgeParameters<Name>
  ) => Promise<WindowAnswer<BridgeCalls[Name][0]>>
} & Subscriptions<typeof BRIDGE_EVENTS> & {
    /** The empty text when the file has no path that the page may know. */
    readonly getPathForFile: (file: File) => string
  }

export type ChannelListener = (...payload: unknown[]) => void

/** The page's global `hostChannels`: the same channels by name, unchecked. It exists in the desktop's window only. */
export interface HostChannels {
  /** As Node names it: `darwin`, `win32` or `linux`. */
  readonly platform: string
  invoke(channel: string, ...values: unknown[]): Promise<unknown>
  /** Answers the handle that `removeListener` takes. */
  on(event: string, listener: ChannelListener): ChannelListener
  removeListener(event: string, handle: ChannelListener): void
}
