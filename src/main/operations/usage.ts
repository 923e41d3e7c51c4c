import { SystemConfigStore } from '#main/database/system-config-store.ts'
import {
  getImageUsage,
  getTokenUsage,
  getVideoUsage,
  resetTokenUsage,
} from '#main/database/usage-counters.ts'
import { refreshModelQuotaFromServer } from '#main/model-quota/model-quota-refresh.ts'
import { getAllModelQuotaStatuses } from '#main/model-quota/model-quota-status.ts'
import type { QuotaStatusEntry } from '#types/quota.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'
import { failUnavailable } from './unavailable.ts'

const openDatabase = () => SystemConfigStore.getInstance().getDb()

export const usageOperations = {
  'token-usage:get': answerFailure(
    ({ startDate = '', endDate = '' }) => ({
      success: true,
      records: getTokenUsage(openDatabase(), startDate, endDate),
    }),
    { logText: '获取 Token 用量失败:', fields: { records: [] } },
  ),
  'token-usage:reset': answerFailure(
    ({ modelId = '' }) => {
      resetTokenUsage(openDatabase(), modelId)
      return { success: true }
    },
    { logText: '重置 Token 用量失败:' },
  ),
  'image-usage:get': answerFailure(
    ({ startDate = '', endDate = '' }) => ({
      success: true,
      records: getImageUsage(openDatabase(), startDate, endDate),
    }),
    { logText: '获取图片用量失败:', fields: { records: [] } },
  ),
  'video-usage:get': answerFailure(
    ({ startDate = '', endDate = '' }) => ({
      success: true,
      records: getVideoUsage(openDatabase(), startDate, endDate),
    }),
    { logText: '获取视频用量失败:', fields: { records: [] } },
  ),

  'image-quota:get-status': () => answerQuotas(listImageQuotas),
  'video-quota:get-status': () => answerQuotas(listVideoQuotas),
  'model-quota:get-status': () => answerQuotas(listModelQuotas),
  'quota:refresh': async ({ type, suffix }) => {
    if (type === 'model') await refreshModelQuotaFromServer(SystemConfigStore.getInstance(), suffix)
    const { quota, ...answer } = answerQuotas(
      type === 'model' ? listModelQuotas : type === 'video' ? listVideoQuotas : listImageQuotas,
    )
    return type === 'video' ? { ...answer, quota } : answer
  },
} satisfies Group

const listImageQuotas = () => failUnavailable('生图')
const listVideoQuotas = () => failUnavailable('视频生成')
const listModelQuotas = () => getAllModelQuotaStatuses(SystemConfigStore.getInstance())

function answerQuotas(list: () => QuotaStatusEntry[]) {
  try {
    const quotas = list()
    return { success: true, quota: quotas[0] ?? null, quotas }
  } catch {
    return { success: false, quota: null, quotas: [] }
  }
}
