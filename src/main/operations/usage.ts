import type { Database } from '#main/database/database.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import {
  getImageUsage,
  getTokenUsage,
  getVideoUsage,
  resetTokenUsage,
} from '#main/database/usage-counters.ts'
import { refreshModelQuotaFromServer } from '#main/model-quota/model-quota-refresh.ts'
import { getAllModelQuotaStatuses } from '#main/model-quota/model-quota-status.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

const NO_QUOTAS = { success: false, quota: null, quotas: [] }

const openDatabase = () => SystemConfigStore.getInstance().getDb()

export const usageOperations = {
  'token-usage:get': answerUsage(getTokenUsage, '获取 Token 用量失败:'),
  'token-usage:reset': answerFailure(
    ({ modelId = '' }) => {
      resetTokenUsage(openDatabase(), modelId)
      return { success: true }
    },
    { logText: '重置 Token 用量失败:' },
  ),
  'image-usage:get': answerUsage(getImageUsage, '获取图片用量失败:'),
  'video-usage:get': answerUsage(getVideoUsage, '获取视频用量失败:'),

  // Those of images and videos come with the tools that use them up.
  'image-quota:get-status': () => NO_QUOTAS,
  'video-quota:get-status': () => NO_QUOTAS,
  'model-quota:get-status': answerModelQuotas,
  'quota:refresh': async ({ type, suffix }) => {
    if (type !== 'model') return NO_QUOTAS
    await refreshModelQuotaFromServer(SystemConfigStore.getInstance(), suffix)
    const { success, quotas } = answerModelQuotas()
    return { success, quotas }
  },
} satisfies Group

function answerUsage<UsageRecord>(
  read: (db: Database, startDate: string, endDate: string) => UsageRecord[],
  logText: string,
) {
  return answerFailure(
    ({ startDate = '', endDate = '' }: { startDate?: string; endDate?: string }) => {
      return { success: true, records: read(openDatabase(), startDate, endDate) } as const
    },
    { logText, fields: { records: [] } },
  )
}

function answerModelQuotas() {
  try {
    const quotas = getAllModelQuotaStatuses(SystemConfigStore.getInstance())
    return { success: true, quota: quotas[0] ?? null, quotas }
  } catch {
    return NO_QUOTAS
  }
}
