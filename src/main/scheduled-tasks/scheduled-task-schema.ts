import { describeChoices } from '#main/tools/describe-choices.ts'
import type { TaskSchedule } from '#types/scheduled-task.ts'

export type ScheduledTaskRequest = {
  action: string
  name?: string
  description?: string
  schedule?: TaskSchedule
  taskId?: string
  scheduleText?: string
  status?: string
  limit?: number
  /** Older callers filter the list by it. */
  enabled?: boolean
}

export const ScheduledTaskSchema = {
  type: 'object',
  required: ['action'],
  properties: {
    action: describeChoices({
      create: '创建新任务',
      list: '列出所有任务',
      update: '更新任务配置',
      updateSchedule: '更新任务调度',
      delete: '删除任务',
      pause: '暂停任务',
      resume: '恢复任务',
      trigger: '手动触发任务',
      history: '查看任务执行历史',
    }),
    name: { type: 'string', description: '任务名称（create 操作）' },
    description: { type: 'string', description: '任务描述（create 操作）' },
    schedule: {
      type: 'object',
      description: '调度配置（create 操作）',
      required: ['type'],
      properties: {
        type: describeChoices({
          once: '一次性任务',
          interval: '间隔重复任务',
          cron: 'Cron 表达式任务',
        }),
        executeAt: { type: 'number', description: '执行时间戳（once 类型）' },
        intervalMs: { type: 'number', description: '间隔毫秒数（interval 类型）' },
        startAt: { type: 'number', description: '开始时间戳（interval 类型）' },
        cronExpr: { type: 'string', description: 'Cron 表达式（cron 类型）' },
        timezone: { type: 'string', description: '时区（cron 类型，默认 Asia/Shanghai）' },
        maxRuns: { type: 'number', description: '最大执行次数（可选，不设置则无限执行）' },
      },
    },
    taskId: {
      type: 'string',
      description: '任务 ID（delete/pause/resume/trigger/history/update/updateSchedule 操作）',
    },
    scheduleText: { type: 'string', description: '调度方式的自然语言描述（updateSchedule 操作）' },
    status: {
      ...describeChoices({ all: '全部任务（默认）', enabled: '仅启用任务', disabled: '仅禁用任务' }),
      default: 'all',
      description: '任务状态筛选（list 操作）。默认 all；只有用户明确要求时才使用 enabled 或 disabled',
    },
    limit: { type: 'number', description: '历史记录数量限制（history 操作，默认 10）' },
  },
}
