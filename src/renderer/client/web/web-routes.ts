/*
 * Maps members of the client to routes of the service and hands back the parsed answers unchanged.
 * Ids in a path go through `route`, which encodes them; what narrows a read goes into the query
 * and what changes something mostly into a JSON body, and undefined values drop out of both.
 * Nothing is caught here, so a refused request rejects the caller's promise. MCP requests pass
 * through manageMcp, which picks the route by the `action` field.
 */
import type { ApiClient } from '#renderer/client/api-client.ts'
import { HttpApiClient, route } from './http-api-client.ts'

/**
 * `delete` is a reserved word and can't be a variable, so it is called on HttpApiClient below.
 */
const { get, post, put } = HttpApiClient

/** The members that are one request whose answer the page gets as it is. */
export const webRoutes = {
  // The settings of a tab come in pairs on one path: a GET reads and a POST writes.
  getTabSelectedModelConfig: (tabId) => get(route`/api/tabs/${tabId}/selected-model-config`),
  setTabSelectedModelConfig: (tabId, selectedModelConfigId) =>
    post(route`/api/tabs/${tabId}/selected-model-config`, { selectedModelConfigId }),
  getTabSelectedImageToolConfig: (tabId) => get(route`/api/tabs/${tabId}/selected-image-tool-config`),
  setTabSelectedImageToolConfig: (tabId, selectedImageToolConfigId) =>
    post(route`/api/tabs/${tabId}/selected-image-tool-config`, { selectedImageToolConfigId }),
  getTabSelectedVideoToolConfig: (tabId) => get(route`/api/tabs/${tabId}/selected-video-tool-config`),
  setTabSelectedVideoToolConfig: (tabId, selectedVideoToolConfigId) =>
    post(route`/api/tabs/${tabId}/selected-video-tool-config`, { selectedVideoToolConfigId }),
  getTabWorkPrompt: (tabId) => get(route`/api/tabs/${tabId}/work-prompt`),
  setTabWorkPrompt: (tabId, workPrompt) => post(route`/api/tabs/${tabId}/work-prompt`, { workPrompt }),
  getTabFastMode: (tabId) => get(route`/api/tabs/${tabId}/fast-mode`),
  // The shorthand makes the parameter's name the JSON key: `setTabFastMode('a/b', true)` posts
  // `{"fastMode":true}` to `/api/tabs/a%2Fb/fast-mode`. Renaming a parameter in such a member
  // therefore changes the request.
  setTabFastMode: (tabId, fastMode) => post(route`/api/tabs/${tabId}/fast-mode`, { fastMode }),
  getTabSkillWhitelist: (tabId) => get(route`/api/tabs/${tabId}/skill-whitelist`),
  setTabSkillWhitelist: (tabId, whitelist) => post(route`/api/tabs/${tabId}/skill-whitelist`, { whitelist }),
  getTabWorkspaceDirs: (tabId) => get(route`/api/tabs/${tabId}/workspace-dirs`),
  setTabWorkspaceDirs: (tabId, dirs) => post(route`/api/tabs/${tabId}/workspace-dirs`, { dirs }),
  getTabSecurityBoundary: (tabId) => get(route`/api/tabs/${tabId}/security-boundary`),
  // Writes to the path that getTabSecurityBoundary reads, but carries the one flag only.
  setTabFullAccess: (tabId, fullAccess) => post(route`/api/tabs/${tabId}/security-boundary`, { fullAccess }),
  getTabBoundFolder: (tabId) => get(route`/api/tabs/${tabId}/bound-folder`),
  setTabBoundFolder: (tabId, boundFolder) => post(route`/api/tabs/${tabId}/bound-folder`, { boundFolder }),
  getTabReplyMode: (tabId) => get(route`/api/tabs/${tabId}/reply-mode`),
  setTabReplyMode: (tabId, replyMode) => post(route`/api/tabs/${tabId}/reply-mode`, { replyMode }),

  // Goes out with no body at all, unlike the members further down that pass `{}`.
  duplicateTab: (tabId) => post(route`/api/tabs/${tabId}/duplicate`),
  renameTab: (tabId, title) => post(route`/api/tabs/${tabId}/rename`, { title }),
  saveTabSortOrder: (tabOrders) => post('/api/tabs/sort-order', { tabOrders }),
  // Only an exact `true` switches an option on; anything else is sent as false. An empty password
  // becomes undefined and drops out of the body, the same as none.
  exportAgent: (tabId, skillNames, options = {}) =>
    post(route`/api/tabs/${tabId}/export-agent`, {
      skillNames,
      includeMemory: options.includeMemory === true,
      includeHistory: options.includeHistory === true,
      includeProjectDirectory: options.includeProjectDirectory === true,
      password: options.password || undefined,
    }),
  // The session's id stands where other routes have the tab's. Without one, round 3 is deleted at
  // `/api/tabs/default/messages/round/3`; an empty string isn't replaced, as `??` looks for null
  // and undefined only.
  deleteMessageRound: (sessionId, roundN) =>
    HttpApiClient.delete(route`/api/tabs/${sessionId ?? 'default'}/messages/round/${roundN}`),

  // The same path answers getAppSetting, which passes `key` in the query.
  saveAppSetting: (key, value) => post('/api/config/app-setting', { key, value }),
  tryModelConfig: (config) => post('/api/config/try-model', { config }),
  getImageToolConfigProfiles: () => get('/api/config/image-tool-profiles'),
  // Sends the list whole under `profiles`, with no route here for changing a single one.
  saveImageToolConfigProfiles: (profiles) => post('/api/config/image-tool-profiles', { profiles }),
  getVideoToolConfigProfiles: () => get('/api/config/video-tool-profiles'),
  saveVideoToolConfigProfiles: (profiles) => post('/api/config/video-tool-profiles', { profiles }),
  getDisabledTools: () => get('/api/config/disabled-tools'),
  saveDisabledTools: (disabledTools) => post('/api/config/disabled-tools', { disabledTools }),
  getImageQuotaStatus: () => get('/api/config/image-quota-status'),
  getVideoQuotaStatus: () => get('/api/config/video-quota-status'),
  getModelQuotaStatus: () => get('/api/config/model-quota-status'),
  refreshQuota: (type, suffix) => post('/api/config/refresh-quota', { type, suffix }),
  // A bound that is undefined is left out; with neither, the request is plain `/api/token-usage`.
  getTokenUsage: (startDate, endDate) => get('/api/token-usage', { startDate, endDate }),
  // The model's id is a single encoded segment, so `a/b` is reset at `/api/token-usage/a%2Fb`.
  resetTokenUsage: (modelId) => HttpApiClient.delete(route`/api/token-usage/${modelId}`),
  getImageUsage: (startDate, endDate) => get('/api/image-usage', { startDate, endDate }),
  getVideoUsage: (startDate, endDate) => get('/api/video-usage', { startDate, endDate }),
  getModelProviderRouting: (modelId) => get('/api/model-provider-routing', { modelId }),
  // False survives in `allowFallbacks`, since only undefined fields are dropped from the JSON.
  saveModelProviderRouting: (modelId, providerOrder, allowFallbacks) =>
    post('/api/model-provider-routing', { modelId, providerOrder, allowFallbacks }),

  checkEnvironment: (action) => post('/api/tools/environment-check', { action }),
  launchChromeWithDebug: (port) => post('/api/tools/launch-chrome', { port }),
  // The caller's object is the body itself, here and in skillManager, so differing requests share
  // one path and are told apart by their own fields.
  scheduledTask: (request) => post('/api/tasks', request),
  skillManager: (request) => post('/api/skills', request),
  // The path on disk isn't sent: the service gets the archive's contents in `zipData`. The
  // parameter has to stay, as it holds the first place in the argument list.
  importSkillZip: (_zipPath, zipData, fileName) => post('/api/skills/import', { zipData, fileName }),
  invalidateSystemPrompts: () => post('/api/invalidate-system-prompts', {}),
  whisperGetStatus: () => get('/api/whisper/status'),
  whisperDownloadModel: () => post('/api/whisper/download', {}),
  whisperSetModel: (model) => post('/api/whisper/model', { model }),

  connectorGetAll: () => get('/api/connectors'),
  connectorGetConfig: (connectorId) => get(route`/api/connectors/${connectorId}/config`),
  // The config is the whole body, whereas tryModelConfig wraps its own under a `config` key.
  connectorSaveConfig: (connectorId, config) => post(route`/api/connectors/${connectorId}/config`, config),
  connectorStart: (connectorId) => post(route`/api/connectors/${connectorId}/start`, {}),
  connectorStop: (connectorId) => post(route`/api/connectors/${connectorId}/stop`, {}),
  connectorHealthCheck: (connectorId) => get(route`/api/connectors/${connectorId}/health`),
  connectorGetPairingRecords: () => get('/api/connectors/pairing'),
  // Names neither connector nor user: the code alone has to identify the pairing.
  connectorApprovePairing: (pairingCode) => post('/api/connectors/pairing/approve', { pairingCode }),
  // Each id is encoded on its own, so a slash in a user's id can't shift the segments after it.
  connectorSetAdminPairing: (connectorId, userId, isAdmin) =>
    post(route`/api/connectors/${connectorId}/pairing/${userId}/admin`, { isAdmin }),
  connectorDeletePairing: (connectorId, userId) =>
    HttpApiClient.delete(route`/api/connectors/${connectorId}/pairing/${userId}`),
  connectorCreateWechat: () => post('/api/connectors/wechat/create', {}),
  connectorCreateWecom: () => post('/api/connectors/wecom/create', {}),
  connectorCreateFeishu: () => post('/api/connectors/feishu/create', {}),
  connectorCreateDingtalk: () => post('/api/connectors/dingtalk/create', {}),
  // Uses the plain connector path, while the three removals below put the kind before the id. The
  // paths can't be merged into one pattern without changing requests.
  connectorRemoveWechat: (connectorId) => HttpApiClient.delete(route`/api/connectors/${connectorId}`),
  connectorRemoveWecom: (connectorId) => HttpApiClient.delete(route`/api/connectors/wecom/${connectorId}`),
  connectorRemoveFeishu: (connectorId) => HttpApiClient.delete(route`/api/connectors/feishu/${connectorId}`),
  connectorRemoveDingtalk: (connectorId) =>
    HttpApiClient.delete(route`/api/connectors/dingtalk/${connectorId}`),
  connectorDirectReply: (tabId, content) => post('/api/connectors/direct-reply', { tabId, content }),
  connectorGetKfList: () => get('/api/connectors/smart-kf/kf-list'),
  // A `scene` that is undefined leaves just `openKfId` in the query.
  connectorGetKfUrl: (openKfId, scene) => get('/api/connectors/smart-kf/kf-url', { openKfId, scene }),
  connectorAddKfAccount: (name, avatarPath) =>
    post('/api/connectors/smart-kf/kf-account', { name, avatarPath }),
  // The account is named in the query, because HttpApiClient.delete takes no body.
  connectorDelKfAccount: (openKfId) =>
    HttpApiClient.delete('/api/connectors/smart-kf/kf-account', { openKfId }),
  // Has a path of its own, as a POST to `kf-account` already adds an account.
  connectorUpdateKfAccount: (openKfId, name, avatarPath) =>
    post('/api/connectors/smart-kf/kf-account/update', { openKfId, name, avatarPath }),
  connectorSaveKfWelcome: (openKfId, welcome) =>
    post('/api/connectors/smart-kf/kf-welcome', { openKfId, welcome }),
  connectorGetKfWelcome: (openKfId) => get('/api/connectors/smart-kf/kf-welcome', { openKfId }),
  connectorSaveWorkPrompt: (settingKey, workPrompt, connectorId) =>
    post('/api/connectors/work-prompt', { settingKey, workPrompt, connectorId }),
  // Mind the order of the arguments: `connectorId` is second here but last in
  // connectorSaveWorkPrompt.
  connectorSaveKfWorkspaceDirs: (settingKey, connectorId, dirs) =>
    post('/api/connectors/smart-kf/kf-workspace-dirs', { settingKey, connectorId, dirs }),
  connectorGetKfWorkspaceDirs: (settingKey) =>
    get('/api/connectors/smart-kf/kf-workspace-dirs', { settingKey }),

  // The contents travel inside the JSON as `dataUrl`, not as form data, which fits the content
  // type that fetchResponse sets.
  uploadFile: (fileName, dataUrl, fileSize, fileType) =>
    post('/api/files/upload', { fileName, dataUrl, fileSize, fileType }),
  uploadImage: (fileName, dataUrl, fileSize) =>
    post('/api/files/upload-image', { fileName, dataUrl, fileSize }),
  // `_userSelected` isn't sent; it only keeps `tabId` in third place.
  readImage: (path, _userSelected, tabId) => get('/api/files/read-image', { path, tabId }),
  deleteTempFile: (path) => HttpApiClient.delete('/api/files/temp', { path }),
  fileDrawerReadDir: (path, tabId) => get('/api/file-drawer/read-dir', { path, tabId }),
  // The query encodes the path: `~/a b` with the tab `x` becomes `?path=%7E%2Fa+b&tabId=x`.
  fileDrawerCheckFile: (path, tabId) => get('/api/file-drawer/check-file', { path, tabId }),
  // A `maxSize` of 0 turns into undefined and is left out, so it asks the same as no limit given;
  // 500 is sent as `maxSize=500`.
  fileDrawerReadFile: (path, maxSize, tabId) =>
    get('/api/file-drawer/read-file', { path, maxSize: maxSize || undefined, tabId }),
  fileDrawerRename: (oldPath, newName, tabId) => post('/api/file-drawer/rename', { oldPath, newName, tabId }),
  // Copying, deleting and saving call the path `filePath`, while the reads above call it `path`.
  // The names are keys of the request, so they can't be evened out here alone.
  fileDrawerCopy: (filePath, tabId) => post('/api/file-drawer/copy', { filePath, tabId }),
  fileDrawerDelete: (filePath, tabId) => post('/api/file-drawer/delete', { filePath, tabId }),
  fileDrawerSaveFile: (filePath, content, tabId) =>
    post('/api/file-drawer/save-file', { filePath, content, tabId }),
  getRecentFiles: (tabId) => get('/api/file-drawer/recent-files', { tabId }),
  // An action left out is sent as `write`.
  addRecentFile: (tabId, filePath, action = 'write') =>
    post('/api/file-drawer/recent-files/add', { tabId, filePath, action }),
  // Needs no tab, as the id alone names the entry, whereas clearing the list goes by tab.
  deleteRecentFile: (id) => HttpApiClient.delete(route`/api/file-drawer/recent-files/${id}`),
  clearRecentFiles: (tabId) => post('/api/file-drawer/recent-files/clear', { tabId }),

  knowledgeListGroups: () => get('/api/knowledge-base/groups'),
  knowledgeGetOperationStatus: () => get('/api/knowledge-base/status'),
  // The default keeps `description` in the body, where undefined would drop out.
  knowledgeCreateGroup: (name, description = '') => post('/api/knowledge-base/groups', { name, description }),
  // `sessionId` comes after the spread, so it wins over a field of that name in `updates`.
  knowledgeUpdateGroup: (groupId, updates, sessionId) =>
    put(route`/api/knowledge-base/groups/${groupId}`, { ...updates, sessionId }),
  knowledgeDeleteGroup: (groupId) => HttpApiClient.delete(route`/api/knowledge-base/groups/${groupId}`),
  knowledgeListDocuments: (groupId) => get(route`/api/knowledge-base/groups/${groupId}/documents`),
  knowledgeGetDocument: (groupId, documentId) =>
    get(route`/api/knowledge-base/groups/${groupId}/documents/${documentId}`),
  knowledgeReadSource: (groupId, documentId) =>
    get(route`/api/knowledge-base/groups/${groupId}/documents/${documentId}/source`),
  // Sends paths, not contents, so the files have to be within the service's reach.
  knowledgeIngestFiles: (filePaths, groupId, sessionId) =>
    post('/api/knowledge-base/ingest', { filePaths, groupId, sessionId }),
  knowledgeGetImportTask: (importId) => get(route`/api/knowledge-base/imports/${importId}`),
  knowledgeCancelImport: (importId) => post(route`/api/knowledge-base/imports/${importId}/cancel`, {}),
  // The session goes into the query, as a DELETE has no body here. The variant for several
  // documents needs a list of ids in a body and is a POST for that.
  knowledgeDeleteDocument: (groupId, documentId, sessionId) =>
    HttpApiClient.delete(route`/api/knowledge-base/groups/${groupId}/documents/${documentId}`, { sessionId }),
  knowledgeDeleteDocuments: (groupId, documentIds, sessionId) =>
    post(route`/api/knowledge-base/groups/${groupId}/documents/delete`, { documentIds, sessionId }),
  knowledgeUpdateDocument: (groupId, documentId, sessionId) =>
    post(route`/api/knowledge-base/groups/${groupId}/documents/${documentId}/update`, { sessionId }),
  // The path holds the group that the document is in now, the body the one it goes to.
  knowledgeMoveDocument: (groupId, documentId, targetGroupId, sessionId) =>
    post(route`/api/knowledge-base/groups/${groupId}/documents/${documentId}/move`, {
      targetGroupId,
      sessionId,
    }),
  // Has no group in its path, unlike the move of a single document; what is moved is told by
  // `items` alone.
  knowledgeMoveDocuments: (items, targetGroupId, sessionId) =>
    post('/api/knowledge-base/documents/move', { items, targetGroupId, sessionId }),

  // The cast gives up the precise type of the request: past this point the compiler doesn't check
  // that an action brings the fields it needs.
  mcpManage: (request) => manageMcp(request as McpRequest),
  // An action other than `search` asks for one server's detail. A search with nothing else given
  // becomes `/api/mcp/store/servers?q=&page=1&pageSize=20&locale=zh`; the empty `q` stays, because
  // only undefined values are left out.
  mcpStore: ({ action, query = '', pageNumber = 1, pageSize = 20, serverId, locale = 'zh' }) =>
    action === 'search'
      ? get('/api/mcp/store/servers', {
          q: `${query}`,
          page: `${pageNumber}`,
          pageSize: `${pageSize}`,
          locale: `${locale}`,
        })
      : get('/api/mcp/store/detail', { id: `${serverId}`, locale: `${locale}` }),
} satisfies { [Name in keyof ApiClient]?: (...values: Parameters<ApiClient[Name]>) => Promise<unknown> }

/**
 * One loose shape for all the actions. The index signature lets manageMcp read fields such as
 * `toolNames` as `unknown` without listing them.
 */
interface McpRequest {
  action: string
  serverId?: string
  server?: { id?: string }
  [field: string]: unknown
}

/**
 * `fields` collects whatever isn't named, and the cases send only the parts they pick from it. The
 * default for `serverId` satisfies the type of `route`; actions with a server in their path need a
 * real one.
 */
async function manageMcp({ action, serverId = '', server, ...fields }: McpRequest): Promise<unknown> {
  const servers = '/api/mcp/servers'
  switch (action) {
    case 'list':
      return get(servers)
    case 'probe':
      return post(`${servers}/probe`, {
        transport: fields.transport,
        connectTimeoutMs: fields.connectTimeoutMs,
      })
    case 'save':
      // The id decides: a server that has one is updated by PUT at its own path, and one with a
      // missing or empty id is added by POST.
      return server?.id ? put(route`/api/mcp/servers/${server.id}`, server) : post(servers, server)
    case 'delete':
      return HttpApiClient.delete(route`/api/mcp/servers/${serverId}`)
    // The action's name doubles as the last segment, so `test` for the server `s` posts to
    // `/api/mcp/servers/s/test`. Renaming the case would change the route.
    case 'revoke-trust':
    case 'test':
      return post(route`/api/mcp/servers/${serverId}/${action}`, {})
    case 'set-enabled':
      return post(route`/api/mcp/servers/${serverId}/enabled`, { enabled: fields.enabled })
    // This action and the next put the caller's `toolNames` to the same path; only the key in the
    // body, `disabledTools` or `toolNames`, tells the two lists apart.
    case 'set-disabled-tools':
      return put(route`/api/mcp/servers/${serverId}/tools`, { disabledTools: fields.toolNames })
    case 'set-approved-tools':
      return put(route`/api/mcp/servers/${serverId}/tools`, { toolNames: fields.toolNames })
    case 'set-policy':
      return put(route`/api/mcp/servers/${serverId}/policy`, { policy: fields.policy })
    // An unknown action makes no request, and the promise resolves to undefined without an error.
    default:
      return undefined
  }
}
