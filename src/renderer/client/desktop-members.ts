/*
 * Implements for the desktop the client members that differ from the bridge's functions of the
 * same name. `ApiClient` looks here first and falls back to the bridge. Settings and updates go
 * over host channels by name, while the others call the bridge with defaults filled in or
 * arguments reshaped. Login and web socket members have trivial versions, so that the page can
 * call them in either mode.
 */
import type { ChannelListener } from '#types/bridge.ts'
import type { OwnMembers, Unsubscribe } from './api-client.ts'
import { getBridge, getHostChannels } from './host.ts'
import { toDataAddress, toPng } from './image-data.ts'

/**
 * Picks the declared result of a member, so `invoke` can be typed by member name. The cast there
 * is unchecked: the channel string must be matched to the right name by hand.
 */
type Answer<Name extends keyof OwnMembers> = OwnMembers[Name] extends (...values: never[]) => infer Result
  ? Result
  : never

function invoke<Name extends keyof OwnMembers>(channel: string, ...values: unknown[]): Answer<Name> {
  return getHostChannels().invoke(channel, ...values) as Answer<Name>
}

function subscribe(event: string, listener: ChannelListener): Unsubscribe {
  const channels = getHostChannels()
  // Removal needs the handle that `on` returns, which need not be the listener itself.
  const handle = channels.on(event, listener)
  return () => channels.removeListener(event, handle)
}

const endNothing: Unsubscribe = () => {}

export const desktopMembers: OwnMembers = {
  getConfig: () => invoke<'getConfig'>('get-config'),
  updateConfig: (partial) => invoke<'updateConfig'>('update-config', partial),
  getModelConfig: () => invoke<'getModelConfig'>('model-config:get'),
  saveModelConfig: (config) => invoke<'saveModelConfig'>('model-config:save', { config }),

  // The image is converted to PNG first, whatever its kind, and then written as a `data:` address
  // for the bridge.
  copyImage: async (imageData) => getBridge().copyImage(await toDataAddress(await toPng(imageData))),
  importAgent: ({ zipPath = '', password }) => getBridge().importAgent(zipPath, password),
  importSkillZip: (zipPath) => getBridge().skillManager({ action: 'import', zipPath }),
  knowledgeCreateGroup: (name, description = '') => getBridge().knowledgeCreateGroup(name, description),
  addRecentFile: (tabId, filePath, action = 'write') => getBridge().addRecentFile(tabId, filePath, action),
  connectorGetPairingRecords: () => getBridge().connectorGetPairingRecords(),
  async agentApiGetInfo() {
    const answer = await getBridge().agentApiGetInfo()
    // Fills an empty hint with the path of the token file, changing the received answer in place.
    if (answer.success) answer.info.tokenHint ||= answer.info.tokenFilePath
    return answer
  },

  checkForUpdates: () => invoke<'checkForUpdates'>('update:check'),
  downloadUpdate: () => invoke<'downloadUpdate'>('update:download'),
  installUpdate: () => invoke<'installUpdate'>('update:install'),
  onUpdateAvailable: (listener) => subscribe('update-available', listener as ChannelListener),
  // This event may come without a payload; the listener then gets an empty record instead of
  // undefined.
  onUpdateNotAvailable: (listener) => subscribe('update-not-available', (info) => listener(info ?? {})),
  onUpdateDownloadProgress: (listener) => subscribe('update-download-progress', listener as ChannelListener),
  onUpdateDownloaded: (listener) => subscribe('update-downloaded', () => listener()),
  onUpdateError: (listener) =>
    subscribe('update-error', (error) =>
      listener((error as { message: string } | undefined) ?? { message: '更新失败' }),
    ),

  async login() {
    throw new Error('The desktop needs no login.')
  },
  logout() {},
  isAuthenticated: () => true,
  createWebSocket: () => undefined,
  subscribeTab() {},
  _registerWebEvent: () => endNothing,
  onSessionKicked: () => endNothing,
}
