/*
 * Holds the app's name, description and limits; the version comes from `package.json`, so the user
 * agent follows it.
 */
import packageJson from '#package.json' with { type: 'json' }

export const APP_NAME = 'Korvane'
export const APP_DESCRIPTION = 'Korvane - 系统级 AI 助手，专注企业生产提效'
export const APP_VERSION = packageJson.version
export const KORVANE_USER_AGENT = `korvane/${APP_VERSION}`

export const MAX_TABS = 1000
export const MAX_MODEL_PROFILES = 10
