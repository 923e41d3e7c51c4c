import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { Group } from './group.ts'

const logger = createLogger('IPC')

export const settingOperations = {
  'name-config:get': () =>
    logFailure('获取名字配置失败:', () => ({
      success: true,
      config: SystemConfigStore.getInstance().getNameConfig(),
    })),
  'name-config:save-user-name': ({ userName = '' }) =>
    logFailure('保存用户称呼失败:', () => {
      SystemConfigStore.getInstance().saveUserName(userName)
      return { success: true }
    }),

  'app-setting:save': ({ key, value }) => {
    try {
      if (!key || typeof value !== 'string') throw new TypeError('An app setting needs a key and a text')
      SystemConfigStore.getInstance().setAppSetting(key, value)
      return { success: true }
    } catch (error) {
      logger.error('保存应用设置失败:', getErrorMessage(error))
      return { success: false, error: String(error) }
    }
  },
  'app-setting:get': ({ key = '' }) => {
    try {
      return { success: true, value: SystemConfigStore.getInstance().getAppSetting(key) }
    } catch {
      return { success: false, value: null }
    }
  },
} satisfies Group

/** The name operations have no failure answer: the call itself fails. */
function logFailure<Answer>(logText: string, body: () => Answer): Answer {
  try {
    return body()
  } catch (error) {
    logger.error(logText, getErrorMessage(error))
    throw error
  }
}
