/*
 * Assembles the client that a page in a browser uses. Three groups of members are spread in first,
 * and the ones written here, which win over a spread one of the same name, reshape answers,
 * combine reads, work with the socket and the stored login, or reply on the spot. Settings are
 * read and written through getConfig and updateConfig, while the service's events reach listeners
 * through registerWebEvent.
 */
import type { ApiClient } from '#renderer/client/api-client.ts'
import type { ModelConfigProfile } from '#types/config.ts'
import { agentApiMembers } from './agent-api.ts'
import { copyImage, saveImageAs } from './browser-images.ts'
import { closeWebSocket, createWebSocket, registerWebEvent, subscribeTab } from './event-socket.ts'
import { getAuthToken, HttpApiClient, route } from './http-api-client.ts'
import { webRoutes } from './web-routes.ts'
import { workspaceMembers } from './workspace-settings.ts'

/**
 * Can be taken off the object because its functions name HttpApiClient and don't use `this`.
 */
const { get, post, getConfig, updateConfig } = HttpApiClient

/**
 * Requires each member of ApiClient with its parameters, but leaves the results `unknown`: the
 * compiler won't notice here when an answer changes shape.
 */
type Members = { [Name in keyof ApiClient]: (...values: Parameters<ApiClient[Name]>) => unknown }

/** Answers without a request: a browser lacks what this needs. */
const refuse =
  (error: string, fields = {}) =>
  async () => ({ success: false, error, ...fields })
/**
 * Reports success at once, without asking the service.
 */
const accept =
  (fields = {}) =>
  async () => ({ success: true, ...fields })

/** Saves one part of the settings. */
const save =
  <Name extends 'webSearch' | 'mediaAnalysis' | 'model'>(name: Name) =>
  async (config: unknown) => {
    // Sends this one key, as in `{ webSearch: … }`. A failed update rejects and doesn't come back
    // as `success: false`.
    await updateConfig({ [name]: config })
    return { success: true }
  }

/** The events as the service names them. */
const onEvent = (type: string) => (listener: (message: never) => void) =>
  registerWebEvent(type, listener as (message: unknown) => void)
/**
 * Drops the listener but still returns a function, so a caller that calls the result to
 * unsubscribe doesn't break.
 */
const neverHappens = () => () => {}

/** The members of the client for a page in a browser. The web service that will serve it isn't built yet. */
export const webMembers: Members = {
  ...webRoutes,
  ...workspaceMembers,
  ...agentApiMembers,

  login: (password) => HttpApiClient.login(password),
  logout: closeWebSocket,
  // Tells only that a token is stored, not that the service still accepts it; the next 401 removes
  // it.
  isAuthenticated: () => !!getAuthToken(),
  createWebSocket,
  subscribeTab,
  _registerWebEvent: registerWebEvent,

  getConfig,
  updateConfig,
  getModelConfig: async () => ({ success: true, config: (await getConfig()).model ?? null }),
  saveModelConfig: save('model'),
  async getModelConfigProfiles() {
    const { model, modelProfiles } = await getConfig()
    // Used when no profiles are saved: a model with the id `large` gives one profile named `large`
    // with the id `default`, which replaces an `id` of the model's own as it comes after the
    // spread. A saved list that is empty is returned empty, since `??` passes over null and
    // undefined only.
    const only = model ? [{ ...model, id: 'default', name: model.modelId, isDefault: true }] : []
    return { success: true, profiles: modelProfiles ?? only }
  },
  async saveModelConfigProfiles(profiles) {
    const modelProfiles = profiles as ModelConfigProfile[]
    // The first profile also becomes the current model, so the order of the list matters. An empty
    // list sends null, because an undefined `model` would vanish from the JSON and leave nothing
    // to say that it was cleared.
    await updateConfig({ modelProfiles, model: modelProfiles[0] ?? null })
    return { success: true }
  },
  getWebSearchToolConfig: async () => ({ success: true, config: (await getConfig()).webSearch ?? null }),
  saveWebSearchToolConfig: save('webSearch'),
  getMediaAnalysisToolConfig: async () => ({
    success: true,
    config: (await getConfig()).mediaAnalysis ?? null,
  }),
  saveMediaAnalysisToolConfig: save('mediaAnalysis'),
  async getAppSetting(key) {
    // A failed request reads the same as a setting that has no value: both give null.
    const answer = await get<{ value?: string }>('/api/config/app-setting', { key }).catch(() => undefined)
    return { success: true, value: answer?.value ?? null }
  },
  async getTabAgentName(tabId) {
    // Both reads run at once. A tab that can't be read is tolerated and gets the fallback name,
    // but a failure of getConfig rejects the whole call.
    const [{ names }, tab] = await Promise.all([
      getConfig(),
      HttpApiClient.getTab(tabId ?? 'default').catch(() => undefined),
    ])
    return {
      success: true,
      agentName: tab?.agentName || 'Korvane',
      userName: names?.userName ?? 'user',
      userNameCustomized: !!names?.userNameCustomized,
    }
  },

  getAllTabs: async () => ({ success: true, tabs: await HttpApiClient.getTabs() }),
  // The answer is spread last, so a `success` of its own would replace the one given here.
  createTab: async (title) => ({ success: true, ...(await post<{ tab: unknown }>('/api/tabs', { title })) }),
  async closeTab(tabId) {
    await HttpApiClient.delete(route`/api/tabs/${tabId}`)
    return { success: true }
  },
  // A failed activation rejects before the subscription changes. With `activate: false` the page
  // follows the tab without making it the active one, and with `loadHistory: false` the call ends
  // before any messages are read.
  async switchTab(tabId, { loadHistory = true, activate = true } = {}) {
    if (activate) await post(route`/api/tabs/${tabId}/activate`)
    subscribeTab(tabId)
    if (!loadHistory) return { success: true }
    const { messages } = await get<{ messages: unknown }>(route`/api/tabs/${tabId}/messages`, { limit: 100 })
    return { success: true, messages }
  },
  importAgent: ({ zipData = '', fileName = '', password }) =>
    post('/api/tabs/import-agent', { zipData, fileName, password }),

  async sendMessage(content, tabId = 'default', displayContent, options = {}) {
    // Undefined fields drop out of the JSON, so `sendMessage('hi')` sends just `content` and
    // `isSupplementary: false`. The answer is discarded; only a failure reaches the caller.
    await post(route`/api/tabs/${tabId}/messages`, {
      content,
      displayContent,
      isSupplementary: options.isSupplementary === true,
      userMessageId: options.userMessageId,
    })
  },
  async stopGeneration(sessionId) {
    await post('/api/tabs/stop-generation', { sessionId })
  },
  getPendingTaskNotificationTab: accept(),
  acknowledgeTaskNotificationOpenTab: accept(),
  acknowledgeTaskCompletionUnread: accept(),
  getUnreadTaskCompletionTabs: accept({ tabIds: [] }),

  saveImageAs,
  copyImage,
  openPath: refuse('web'),
  showItemInFolder: refuse('web'),
  selectFolder: refuse('web'),
  knowledgeOpenOriginalInFolder: refuse('打开原始文件所在目录仅支持桌面端'),
  whisperTranscribe: refuse('语音功能仅桌面端可用', { text: '' }),
  whisperRequestMicrophoneAccess: refuse('语音功能仅桌面端可用', { status: 'unsupported' }),
  // The three update calls resolve without doing anything, so a page sees no update and gets no
  // error.
  checkForUpdates: async () => null,
  downloadUpdate: async () => {},
  installUpdate: async () => {},

  onTabCreated: onEvent('tab:created'),
  onTabUpdated: onEvent('tab:updated'),
  onTabFastModeChanged: onEvent('tab:fast-mode-changed'),
  onTabMessagesCleared: onEvent('tab:messages-cleared'),
  onTabHistoryLoaded: onEvent('tab:history-loaded'),
  onTaskCompletionUnread: onEvent('task-completion:unread'),
  onNameConfigUpdate: onEvent('name-config:update'),
  onModelConfigUpdate: onEvent('model-config:update'),
  onPendingCountUpdate: onEvent('pending-count:update'),
  onWechatQrCode: onEvent('wechat:qr-code'),
  onClearAllMessages: onEvent('clear-all-messages'),
  onClearChat: onEvent('clear-chat'),
  onMessageStream: onEvent('message:stream'),
  onMessageError: onEvent('message:error'),
  onLoadingStatus: onEvent('loading-status'),
  onExecutionStepUpdate: onEvent('execution-step:update'),
  onSessionKicked: onEvent('session:kicked'),
  onTaskNotificationOpenTab: neverHappens,
  onWhisperDownloadProgress: neverHappens,
  onWhisperModelChanged: neverHappens,
  onUpdateAvailable: neverHappens,
  onUpdateNotAvailable: neverHappens,
  onUpdateDownloadProgress: neverHappens,
  onUpdateDownloaded: neverHappens,
  onUpdateError: neverHappens,
}
