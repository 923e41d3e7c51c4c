import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { normalizeAndValidateImageToolProfiles } from '#main/utils/image-tool-config-validator.ts'
import { normalizeAndValidateVideoToolProfiles } from '#main/utils/video-tool-config-validator.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

const logger = createLogger('IPC')

export const toolConfigOperations = {
  'image-tool-config:profiles:get': answerFailure(() => ({
    success: true,
    profiles: SystemConfigStore.getInstance().getImageToolConfigProfiles(),
  })),
  'image-tool-config:profiles:save': answerFailure(({ profiles = [] }) => {
    const checked = normalizeAndValidateImageToolProfiles(profiles)
    if (!checked.success) return checked
    SystemConfigStore.getInstance().saveImageToolConfigProfiles(checked.profiles)
    return { success: true }
  }),
  'video-tool-config:profiles:get': answerFailure(() => ({
    success: true,
    profiles: SystemConfigStore.getInstance().getVideoToolConfigProfiles(),
  })),
  'video-tool-config:profiles:save': answerFailure(({ profiles = [] }) => {
    const checked = normalizeAndValidateVideoToolProfiles(profiles)
    if (!checked.success) return checked
    SystemConfigStore.getInstance().saveVideoToolConfigProfiles(checked.profiles)
    return { success: true }
  }),

  'tool-config:web-search:get': answerFailure(() => ({
    success: true,
    config: SystemConfigStore.getInstance().getWebSearchToolConfig(),
  })),
  'tool-config:web-search:save': answerFailure(({ config }) => {
    logger.info('保存 Web Search 工具配置:')
    if (typeof config?.apiKey !== 'string') throw new TypeError('缺少 apiKey')
    SystemConfigStore.getInstance().saveWebSearchToolConfig(config)
    return { success: true }
  }),
  'tool-config:media-analysis:get': answerFailure(() => ({
    success: true,
    config: SystemConfigStore.getInstance().getMediaAnalysisToolConfig(),
  })),
  'tool-config:media-analysis:save': answerFailure(({ config }) => {
    if (typeof config?.model !== 'string') throw new TypeError('缺少 model')
    SystemConfigStore.getInstance().saveMediaAnalysisToolConfig(config)
    return { success: true }
  }),

  'tool-config:disabled:get': answerFailure(() => ({
    success: true,
    disabledTools: SystemConfigStore.getInstance().getDisabledTools(),
  })),
  'tool-config:disabled:save': answerFailure(async ({ disabledTools }) => {
    if (!Array.isArray(disabledTools)) throw new TypeError('disabledTools 必须是列表')
    SystemConfigStore.getInstance().saveDisabledTools(disabledTools)
    await getGatewayInstance()?.reloadToolConfig()
    return { success: true }
  }),
} satisfies Group
