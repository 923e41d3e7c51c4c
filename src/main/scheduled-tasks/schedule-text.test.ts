import { expect, test } from 'vitest'
import { cpuTime } from '#test/support/cpu-time.ts'
import type { TaskSchedule } from '#types/scheduled-task.ts'
import { parseScheduleText } from './schedule-text.ts'

const cron = (cronExpr: string, maxRuns?: number): TaskSchedule => ({
  type: 'cron',
  cronExpr,
  timezone: 'Asia/Shanghai',
  maxRuns,
})

test.each<[text: string, schedule: TaskSchedule]>([
  ['每隔10秒执行一次', { type: 'interval', intervalMs: 10_000 }],
  ['每隔5分钟执行一次，最多执行100次', { type: 'interval', intervalMs: 300_000, maxRuns: 100 }],
  ['每2小时,max 3 runs', { type: 'interval', intervalMs: 7_200_000, maxRuns: 3 }],
  ['Cron表达式：0 9 * * 1,3,5', cron('0 9 * * 1,3,5')],
  ['Cron表达式:0 9 * * *,最多执行3次', cron('0 9 * * *', 3)],
  ['cron expression: 0 9 * * 1,3, maximum 1 run', cron('0 9 * * 1,3', 1)],
  ['每天早上9点', cron('0 9 * * *')],
  ['每天下午3点30分，最多2次', cron('30 15 * * *', 2)],
  ['每天 晚上 8 点', cron('0 20 * * *')],
  ['每天中午12点', cron('0 12 * * *')],
  ['每天中午1点', cron('0 13 * * *')],
  ['每天晚上12点', cron('0 0 * * *')],
  ['每天9点半', cron('30 9 * * *')],
  ['每天9点15提醒我', cron('15 9 * * *')],
  ['每天9点 最多30次', cron('0 9 * * *', 30)],
])('%s', (text, schedule) => {
  expect(parseScheduleText(text)).toEqual(schedule)
})

test('what is no time fails with what would be one', () => {
  expect(() => parseScheduleText('每天25点')).toThrow('无效的每日执行时间：25点0分')
  for (const text of ['一次性任务,执行时间:2025/1/1 09:00:00', 'Execute every 10s', '每隔 10 秒', '']) {
    expect(() => parseScheduleText(text)).toThrow(
      `无法解析调度描述："${text}"。支持的格式：每隔10秒、每天早上9点、Cron表达式：0 9 * * *`,
    )
  }
})

test('a long text is read in no time', () => {
  const start = cpuTime()
  for (const part of ['cron ', 'cron', '每天', '最多1', ', ', '点', '1']) {
    const text = `${part}${' '.repeat(50_000)}${part.repeat(50_000)}`
    expect(() => parseScheduleText(text)).toThrow()
  }
  expect(cpuTime() - start).toBeLessThan(5000)
})
