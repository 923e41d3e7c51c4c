import { EVENTS as E, type EventName, OPERATIONS as O } from './channels.ts'
import type {
  MediaAnalysisToolConfig,
  ModelConfigProfileDraft,
  TabReplyMode,
  ToolConfigProfileDraft,
  WebSearchToolConfig,
  WorkspaceSettings,
} from './config.ts'
import type { EventPayload } from './event-payloads.ts'
import type { WindowAnswer } from './operation-answers.ts'

/**
 * The functions through which the page calls the host: each one's operation, then its parameters. These are also the
 * fields of the operation's input, but for the few functions that `bridgeInput` names.
 */
export const BRIDGE_CALLS = {
  sendMessage: [O.SEND_MESSAGE, 'content', 'sessionId', 'displayContent', 'options'],
  stopGeneration: [O.STOP_GENERATION, 'sessionId'],
  deleteMessageRound: [O.DELETE_MESSAGE_ROUND, 'sessionId', 'roundN'],

  skillManager: [O.SKILL_MANAGER, 'request'],
  mcpManage: [O.MCP_MANAGE, 'request'],
  mcpStore: [O.MCP_STORE, 'request'],
  invalidateSystemPrompts: [O.INVALIDATE_SYSTEM_PROMPTS],
  scheduledTask: [O.SCHEDULED_TASK, 'request'],
  checkEnvironment: [O.ENVIRONMENT_CHECK, 'action'],

  whisperTranscribe: [O.WHISPER_TRANSCRIBE, 'audioData', 'language'],
  whisperRequestMicrophoneAccess: [O.WHISPER_REQUEST_MICROPHONE_ACCESS],
  whisperGetStatus: [O.WHISPER_GET_STATUS],
  whisperDownloadModel: [O.WHISPER_DOWNLOAD_MODEL],
  whisperSetModel: [O.WHISPER_SET_MODEL, 'model'],

  getWorkspaceSettings: [O.GET_WORKSPACE_SETTINGS],
  getDefaultWorkspaceSettings: [O.GET_DEFAULT_WORKSPACE_SETTINGS],
  saveWorkspaceSettings: [O.SAVE_WORKSPACE_SETTINGS, 'settings'],
  addSkillDir: [O.ADD_SKILL_DIR, 'dir'],
  removeSkillDir: [O.REMOVE_SKILL_DIR, 'dir'],
  setDefaultSkillDir: [O.SET_DEFAULT_SKILL_DIR, 'dir'],
  addWorkspaceDir: [O.ADD_WORKSPACE_DIR, 'dir'],
  removeWorkspaceDir: [O.REMOVE_WORKSPACE_DIR, 'dir'],

  knowledgeListGroups: [O.KNOWLEDGE_LIST_GROUPS],
  knowledgeGetOperationStatus: [O.KNOWLEDGE_GET_OPERATION_STATUS],
  knowledgeCreateGroup: [O.KNOWLEDGE_CREATE_GROUP, 'name', 'description'],
  knowledgeUpdateGroup: [O.KNOWLEDGE_UPDATE_GROUP, 'groupId', 'updates', 'sessionId'],
  knowledgeDeleteGroup: [O.KNOWLEDGE_DELETE_GROUP, 'groupId'],
  knowledgeListDocuments: [O.KNOWLEDGE_LIST_DOCUMENTS, 'groupId'],
  knowledgeGetDocument: [O.KNOWLEDGE_GET_DOCUMENT, 'groupId', 'documentId'],
  knowledgeReadSource: [O.KNOWLEDGE_READ_SOURCE, 'groupId', 'documentId'],
  knowledgeOpenOriginalInFolder: [O.KNOWLEDGE_OPEN_ORIGINAL_IN_FOLDER, 'groupId', 'documentId'],
  knowledgeIngestFiles: [O.KNOWLEDGE_INGEST_FILES, 'filePaths', 'groupId', 'sessionId'],
  knowledgeGetImportTask: [O.KNOWLEDGE_GET_IMPORT_TASK, 'importId'],
  knowledgeCancelImport: [O.KNOWLEDGE_CANCEL_IMPORT, 'importId'],
  knowledgeDeleteDocument: [O.KNOWLEDGE_DELETE_DOCUMENT, 'groupId', 'documentId', 'sessionId'],
  knowledgeDeleteDocuments: [O.KNOWLEDGE_DELETE_DOCUMENTS, 'groupId', 'documentIds', 'sessionId'],
  knowledgeMoveDocument: [O.KNOWLEDGE_MOVE_DOCUMENT, 'groupId', 'documentId', 'targetGroupId', 'sessionId'],
  knowledgeMoveDocuments: [O.KNOWLEDGE_MOVE_DOCUMENTS, 'items', 'targetGroupId', 'sessionId'],
  knowledgeUpdateDocument: [O.KNOWLEDGE_UPDATE_DOCUMENT, 'groupId', 'documentId', 'sessionId'],

  readImage: [O.READ_IMAGE, 'path', 'userSelected', 'tabId'],
  saveImageAs: [O.IMAGE_SAVE_AS, 'imageData', 'fileName'],
  copyImage: [O.IMAGE_COPY, 'imageData'],
  openPath: [O.OPEN_PATH, 'filePath'],
  showItemInFolder: [O.SHELL_SHOW_ITEM_IN_FOLDER, 'filePath'],
  selectFolder: [O.SELECT_FOLDER],
  showSaveDialog: [O.DIALOG_SAVE_FILE, 'defaultName'],
  showOpenZipDialog: [O.DIALOG_OPEN_ZIP],
  uploadImage: [O.UPLOAD_IMAGE, 'name', 'dataUrl', 'size'],
  uploadFile: [O.UPLOAD_FILE, 'name', 'dataUrl', 'size', 'type'],
  deleteTempFile: [O.DELETE_TEMP_FILE, 'path'],

  getTabBoundFolder: [O.FILE_DRAWER_GET_BOUND_FOLDER, 'tabId'],
  setTabBoundFolder: [O.FILE_DRAWER_SET_BOUND_FOLDER, 'tabId', 'boundFolder'],
  fileDrawerReadDir: [O.FILE_DRAWER_READ_DIR, 'dirPath', 'tabId'],
  fileDrawerCheckFile: [O.FILE_DRAWER_CHECK_FILE, 'filePath', 'tabId'],
  fileDrawerReadFile: [O.FILE_DRAWER_READ_FILE, 'filePath', 'maxSize', 'tabId'],
  fileDrawerRename: [O.FILE_DRAWER_RENAME, 'oldPath', 'newName', 'tabId'],
  fileDrawerCopy: [O.FILE_DRAWER_COPY, 'filePath', 'tabId'],
  fileDrawerDelete: [O.FILE_DRAWER_DELETE, 'filePath', 'tabId'],
  fileDrawerSaveFile: [O.FILE_DRAWER_SAVE_FILE, 'filePath', 'content', 'tabId'],
  getRecentFiles: [O.FILE_DRAWER_GET_RECENT_FILES, 'tabId'],
  addRecentFile: [O.FILE_DRAWER_ADD_RECENT_FILE, 'tabId', 'filePath', 'action'],
  deleteRecentFile: [O.FILE_DRAWER_DELETE_RECENT_FILE, 'id'],
  clearRecentFiles: [O.FILE_DRAWER_CLEAR_RECENT_FILES, 'tabId'],

  agentApiGetInfo: [O.AGENT_API_GET_INFO],
  agentApiFetchReadme: [O.AGENT_API_FETCH_README],
  agentApiRefreshToken: [O.AGENT_API_REFRESH_TOKEN],

  getVideoToolConfigProfiles: [O.GET_VIDEO_TOOL_CONFIG_PROFILES],
  saveVideoToolConfigProfiles: [O.SAVE_VIDEO_TOOL_CONFIG_PROFILES, 'profiles'],
  getTabSelectedVideoToolConfig: [O.GET_TAB_SELECTED_VIDEO_TOOL_CONFIG, 'tabId'],
  setTabSelectedVideoToolConfig: [O.SET_TAB_SELECTED_VIDEO_TOOL_CONFIG, 'tabId', 'selectedVideoToolConfigId'],
  getImageToolConfigProfiles: [O.GET_IMAGE_TOOL_CONFIG_PROFILES],
  saveImageToolConfigProfiles: [O.SAVE_IMAGE_TOOL_CONFIG_PROFILES, 'profiles'],
  getTabSelectedImageToolConfig: [O.GET_TAB_SELECTED_IMAGE_TOOL_CONFIG, 'tabId'],
  setTabSelectedImageToolConfig: [O.SET_TAB_SELECTED_IMAGE_TOOL_CONFIG, 'tabId', 'selectedImageToolConfigId'],
  getWebSearchToolConfig: [O.GET_WEB_SEARCH_TOOL_CONFIG],
  saveWebSearchToolConfig: [O.SAVE_WEB_SEARCH_TOOL_CONFIG, 'config'],
  getMediaAnalysisToolConfig: [O.GET_MEDIA_ANALYSIS_TOOL_CONFIG],
  saveMediaAnalysisToolConfig: [O.SAVE_MEDIA_ANALYSIS_TOOL_CONFIG, 'config'],
  getDisabledTools: [O.GET_DISABLED_TOOLS],
  saveDisabledTools: [O.SAVE_DISABLED_TOOLS, 'disabledTools'],
  launchChromeWithDebug: [O.LAUNCH_CHROME_WITH_DEBUG, 'port'],

  getNameConfig: [O.GET_NAME_CONFIG],
  getTabAgentName: [O.GET_TAB_AGENT_NAME, 'tabId'],
  saveAgentName: [O.SAVE_AGENT_NAME, 'agentName'],
  saveUserName: [O.SAVE_USER_NAME, 'userName'],
  saveAppSetting: [O.APP_SETTING_SAVE, 'key', 'value'],
  getAppSetting: [O.APP_SETTING_GET, 'key'],

  createTab: [O.CREATE_TAB, 'title'],
  closeTab: [O.CLOSE_TAB, 'tabId'],
  getAllTabs: [O.GET_TABS],
  switchTab: [O.SWITCH_TAB, 'tabId', 'options'],
  renameTab: [O.RENAME_TAB, 'tabId', 'title'],
  getTabWorkPrompt: [O.GET_TAB_WORK_PROMPT, 'tabId'],
  setTabWorkPrompt: [O.SET_TAB_WORK_PROMPT, 'tabId', 'workPrompt'],
  getTabFastMode: [O.GET_TAB_FAST_MODE, 'tabId'],
  setTabFastMode: [O.SET_TAB_FAST_MODE, 'tabId', 'fastMode'],
  getTabSkillWhitelist: [O.GET_TAB_SKILL_WHITELIST, 'tabId'],
  setTabSkillWhitelist: [O.SET_TAB_SKILL_WHITELIST, 'tabId', 'whitelist'],
  getTabWorkspaceDirs: [O.GET_TAB_WORKSPACE_DIRS, 'tabId'],
  setTabWorkspaceDirs: [O.SET_TAB_WORKSPACE_DIRS, 'tabId', 'dirs'],
  getTabSecurityBoundary: [O.GET_TAB_SECURITY_BOUNDARY, 'tabId'],
  setTabFullAccess: [O.SET_TAB_FULL_ACCESS, 'tabId', 'fullAccess'],
  saveTabSortOrder: [O.SAVE_TAB_SORT_ORDER, 'tabOrders'],
  duplicateTab: [O.DUPLICATE_TAB, 'tabId'],
  exportAgent: [O.EXPORT_AGENT, 'tabId', 'skillNames', 'options'],
  importAgent: [O.IMPORT_AGENT, 'zipPath', 'password'],
  getTabReplyMode: [O.GET_TAB_REPLY_MODE, 'tabId'],
  setTabReplyMode: [O.SET_TAB_REPLY_MODE, 'tabId', 'replyMode'],

  getPendingTaskNotificationTab: [O.TASK_NOTIFICATION_GET_PENDING_TAB],
  acknowledgeTaskNotificationOpenTab: [O.TASK_NOTIFICATION_ACK_OPEN_TAB, 'tabId'],
  getUnreadTaskCompletionTabs: [O.TASK_COMPLETION_UNREAD_GET],
  acknowledgeTaskCompletionUnread: [O.TASK_COMPLETION_UNREAD_ACK, 'tabId'],

  connectorGetAll: [O.CONNECTOR_GET_ALL],
  connectorGetConfig: [O.CONNECTOR_GET_CONFIG, 'connectorId'],
  connectorSaveConfig: [O.CONNECTOR_SAVE_CONFIG, 'connectorId', 'config'],
  connectorStart: [O.CONNECTOR_START, 'connectorId'],
  connectorStop: [O.CONNECTOR_STOP, 'connectorId'],
  connectorHealthCheck: [O.CONNECTOR_HEALTH_CHECK, 'connectorId'],
  connectorGetPairingRecords: [O.CONNECTOR_GET_PAIRING_RECORDS, 'connectorId'],
  connectorApprovePairing: [O.CONNECTOR_APPROVE_PAIRING, 'pairingCode'],
  connectorSetAdminPairing: [O.CONNECTOR_SET_ADMIN_PAIRING, 'connectorId', 'userId', 'isAdmin'],
  connectorDeletePairing: [O.CONNECTOR_DELETE_PAIRING, 'connectorId', 'userId'],
  connectorCreateWechat: [O.CONNECTOR_CREATE_WECHAT],
  connectorRemoveWechat: [O.CONNECTOR_REMOVE_WECHAT, 'connectorId'],
  connectorCreateWecom: [O.CONNECTOR_CREATE_WECOM],
  connectorRemoveWecom: [O.CONNECTOR_REMOVE_WECOM, 'connectorId'],
  connectorCreateFeishu: [O.CONNECTOR_CREATE_FEISHU],
  connectorRemoveFeishu: [O.CONNECTOR_REMOVE_FEISHU, 'connectorId'],
  connectorCreateDingtalk: [O.CONNECTOR_CREATE_DINGTALK],
  connectorRemoveDingtalk: [O.CONNECTOR_REMOVE_DINGTALK, 'connectorId'],
  connectorDirectReply: [O.CONNECTOR_DIRECT_REPLY, 'tabId', 'content'],
  connectorGetKfList: [O.CONNECTOR_GET_KF_LIST],
  connectorGetKfUrl: [O.CONNECTOR_GET_KF_URL, 'openKfId', 'scene'],
  connectorAddKfAccount: [O.CONNECTOR_ADD_KF_ACCOUNT, 'name', 'avatarPath'],
  connectorDelKfAccount: [O.CONNECTOR_DEL_KF_ACCOUNT, 'openKfId'],
  connectorUpdateKfAccount: [O.CONNECTOR_UPDATE_KF_ACCOUNT, 'openKfId', 'name', 'avatarPath'],
  connectorSaveKfWelcome: [O.CONNECTOR_SAVE_KF_WELCOME, 'openKfId', 'welcome'],
  connectorGetKfWelcome: [O.CONNECTOR_GET_KF_WELCOME, 'openKfId'],
  connectorSaveWorkPrompt: [O.CONNECTOR_SAVE_WORK_PROMPT, 'settingKey', 'workPrompt', 'connectorId'],
  connectorSaveKfWorkspaceDirs: [O.CONNECTOR_SAVE_KF_WORKSPACE_DIRS, 'settingKey', 'connectorId', 'dirs'],
  connectorGetKfWorkspaceDirs: [O.CONNECTOR_GET_KF_WORKSPACE_DIRS, 'settingKey'],

  getModelConfigProfiles: [O.GET_MODEL_CONFIG_PROFILES],
  saveModelConfigProfiles: [O.SAVE_MODEL_CONFIG_PROFILES, 'profiles'],
  setTabSelectedModelConfig: [O.SET_TAB_SELECTED_MODEL_CONFIG, 'tabId', 'selectedModelConfigId'],
  getTabSelectedModelConfig: [O.GET_TAB_SELECTED_MODEL_CONFIG, 'tabId'],
  getModelProviderRouting: [O.GET_MODEL_PROVIDER_ROUTING, 'modelId'],
  saveModelProviderRouting: [O.SAVE_MODEL_PROVIDER_ROUTING, 'modelId', 'providerOrder', 'allowFallbacks'],

  getTokenUsage: [O.GET_TOKEN_USAGE, 'startDate', 'endDate'],
  resetTokenUsage: [O.RESET_TOKEN_USAGE, 'modelId'],
  getImageUsage: [O.GET_IMAGE_USAGE, 'startDate', 'endDate'],
  getVideoUsage: [O.GET_VIDEO_USAGE, 'startDate', 'endDate'],
  getImageQuotaStatus: [O.GET_IMAGE_QUOTA_STATUS],
  getVideoQuotaStatus: [O.GET_VIDEO_QUOTA_STATUS],
  getModelQuotaStatus: [O.GET_MODEL_QUOTA_STATUS],
  refreshQuota: [O.REFRESH_QUOTA, 'type', 'suffix'],
} as const

/** The functions through which the page follows the host's events. */
export const BRIDGE_EVENTS = {
  onMessageStream: E.MESSAGE_STREAM,
  onMessageError: E.MESSAGE_ERROR,
  onExecutionStepUpdate: E.EXECUTION_STEP_UPDATE,
  onLoadingStatus: E.LOADING_STATUS,
  onClearAllMessages: E.CLEAR_ALL_MESSAGES,
  onTabCreated: E.TAB_CREATED,
  onTabUpdated: E.TAB_UPDATED,
  onTabFastModeChanged: E.TAB_FAST_MODE_CHANGED,
  onTabHistoryLoaded: E.TAB_HISTORY_LOADED,
  onTabMessagesCleared: E.TAB_MESSAGES_CLEARED,
  onClearChat: E.COMMAND_CLEAR_CHAT,
  onTaskNotificationOpenTab: E.TASK_NOTIFICATION_OPEN_TAB,
  onTaskCompletionUnread: E.TASK_COMPLETION_UNREAD,
  onNameConfigUpdate: E.NAME_CONFIG_UPDATED,
  onModelConfigUpdate: E.MODEL_CONFIG_UPDATED,
  onPendingCountUpdate: E.CONNECTOR_PENDING_COUNT_UPDATED,
  onWechatQrCode: E.WECHAT_QR_CODE,
  onWhisperDownloadProgress: E.WHISPER_DOWNLOAD_PROGRESS,
  onWhisperModelChanged: E.WHISPER_MODEL_CHANGED,
  taskMonitor: {
    onMainTaskCreated: E.TASK_MAIN_CREATED,
    onMainTaskUpdated: E.TASK_MAIN_UPDATED,
    onSubTaskAdded: E.TASK_SUB_ADDED,
    onSubTaskUpdated: E.TASK_SUB_UPDATED,
    onTasksCleared: E.TASKS_CLEARED,
  },
} as const

type BridgeCalls = typeof BRIDGE_CALLS
export type BridgeFunction = keyof BridgeCalls

/** The parameters that aren't texts or may be left out; a name means the same in every function. */
interface ParameterTypes {
  allowFallbacks: boolean
  audioData: Float32Array
  avatarPath?: string
  boundFolder: string | null
  defaultName?: string
  description?: string
  dirs: string[] | null
  disabledTools: string[]
  documentIds: string[]
  fastMode: boolean
  fileName?: string
  filePaths: string[]
  fullAccess: boolean
  id: number
  isAdmin: boolean
  items: { groupId: string; documentId: string }[]
  language?: string
  maxSize?: number
  password?: string
  port: number
  profiles: ToolConfigProfileDraft[]
  replyMode: TabReplyMode
  request: { action: string; [field: string]: unknown }
  roundN: number
  scene?: string
  selectedImageToolConfigId: string | null
  selectedModelConfigId: string | null
  selectedVideoToolConfigId: string | null
  /** The tab's id. */
  sessionId?: string
  settings: WorkspaceSettings
  size: number
  suffix?: string
  tabOrders: { id: string; sortOrder: number }[]
  updates: { name?: string; description?: string }
  whitelist: string[] | null
  workPrompt: string | null
}

/** The functions whose parameters differ from `ParameterTypes`. */
interface OwnParameters {
  sendMessage: [content: string, sessionId?: string, displayContent?: string, options?: MessageOptions]
  readImage: [path: string, userSelected?: boolean, tabId?: string]
  createTab: [title?: string]
  switchTab: [tabId: string, options?: { loadHistory?: boolean; activate?: boolean }]
  exportAgent: [tabId: string, skillNames: string[], options?: ExportOptions]
  saveModelConfigProfiles: [profiles: ModelConfigProfileDraft[]]
  saveWebSearchToolConfig: [config: WebSearchToolConfig]
  saveMediaAnalysisToolConfig: [config: MediaAnalysisToolConfig]
  connectorSaveConfig: [connectorId: string, config: Record<string, unknown>]
  connectorGetPairingRecords: [connectorId?: string]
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

type ParameterType<Name> = Name extends keyof ParameterTypes ? ParameterTypes[Name] : string

/** Only parameters at the end can be left out. */
type NamedParameters<Names, Following extends unknown[] = []> = Names extends readonly [
  ...infer Rest,
  infer Last,
]
  ? NamedParameters<
      Rest,
      [undefined, []] extends [ParameterType<Last>, Following]
        ? [ParameterType<Last>?, ...Following]
        : [ParameterType<Last>, ...Following]
    >
  : Following

type BridgeParameters<Name extends BridgeFunction> = Name extends keyof OwnParameters
  ? OwnParameters[Name]
  : BridgeCalls[Name] extends readonly [unknown, ...infer Names]
    ? NamedParameters<Names>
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
