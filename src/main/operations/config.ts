/*
 * Reads and writes app settings and the name configuration, all through the single
 * `SystemConfigStore`, which is fetched within each call and not on loading. Failures take two
 * ways out: the setting operations catch them and answer `success: false`, while the name
 * operations run inside `orRethrow`, which logs the error and passes it on.
 */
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
        // An empty text is a valid value, an empty key is not. The throw ends in the catch below
        // and so becomes an answer.
        if (!key || typeof value !== 'string') throw new TypeError('An app setting needs a key and a text')
        SystemConfigStore.getInstance().setAppSetting(key, value)
        return { success: true }
      } catch (error) {
        logger.error('保存应用设置失败:', getErrorMessage(error))
        // `String` keeps the error's class, so a missing key answers "TypeError: An app setting
        // needs a key and a text".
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
    [O.GET_NAME_CONFIG]: () =>
      orRethrow('获取名字配置失败:', () => ({
        success: true as const,
        config: SystemConfigStore.getInstance().getNameConfig(),
      })),
    [O.SAVE_USER_NAME]: ({ userName }) =>
      orRethrow('保存用户称呼失败:', () => {
        SystemConfigStore.getInstance().saveUserName(userName ?? '')
        return { success: true as const }
      }),
  }) satisfies Group

/** The name operations have no failure answer: the call itself fails. */
function orRethrow<Answer>(failure: string, body: () => Answer): Answer {
  try {
    return body()
  } catch (error) {
    logger.error(failure, getErrorMessage(error))
    throw error
  }
}
