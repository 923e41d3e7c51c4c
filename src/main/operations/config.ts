import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { OPERATIONS as O } from '#types/channels.ts'
import type { Group, GroupContext } from './group.ts'

const logger = createLogger('IPC')

export const configOperations = (_context: GroupContext) =>
  ({
    [O.APP_SETTING_SAVE]: ({ key, value }) => {
      try {
        if (!key || typeof value !== 'string') throw new TypeError('An app setting needs a key and a text')
        SystemConfigStore.getInstance().setAppSetting(key, value)
        return { success: true }
      } catch (error) {
        logger.error('保存应用设置失败:', getErrorMessage(error))
        return { success: false, error: String(error) }
      }
    },
    [O.APP_SETTING_GET]: ({ key }) => {
      try {
        return { success: true, value: SystemConfigStore.getInstance().getAppSetting(key ?? '') }
      } catch {
        return { success: false, value: null }
      }
    },
  }) satisfies Group
