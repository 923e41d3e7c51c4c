import type { SystemConfigStore } from '#main/database/system-config-store.ts'

/** What a chat platform's settings must hold before it can be reached. WeChat logs in by a scanned code instead. */
const REQUIRED_SETTINGS = {
  feishu: ['appId', 'appSecret', 'botName'],
  wecom: ['botId', 'secret', 'botName'],
  wechat: [],
  'smart-kf': ['wsUrl', 'wsKey'],
  dingtalk: ['clientId', 'clientSecret', 'botName'],
} as const satisfies Record<string, readonly string[]>

export type ChatPlatform = keyof typeof REQUIRED_SETTINGS

export const CHAT_PLATFORMS = Object.keys(REQUIRED_SETTINGS) as ChatPlatform[]

/** Whether one of the platform's accounts is switched on and has its credentials. */
export function hasEnabledConnectorPlatform(
  configStore: SystemConfigStore | undefined,
  platform: ChatPlatform,
): boolean {
  const isOfPlatform = (connectorId: string) =>
    connectorId === platform || (platform !== 'smart-kf' && connectorId.startsWith(`${platform}-`))
  return (configStore?.getAllConnectorConfigs() ?? []).some(
    ({ connectorId, enabled, config }) =>
      enabled && isOfPlatform(connectorId) && REQUIRED_SETTINGS[platform].every((name) => config[name]),
  )
}
