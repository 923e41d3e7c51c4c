import type { TaskSchedule } from '#types/scheduled-task.ts'
import { DEFAULT_TIMEZONE } from './next-run.ts'

const RUN_LIMIT = /最多(?:执行)?\s*(\d+)\s*次|max(?:imum)?\s*(\d+)\s*runs?/i
/** A comma belongs to the expression unless a run limit follows. */
const CRON = /cron\s*(?:(?:表达式|expression)\s*)?[:：](.*?)(?:[,，]\s*(?:最多|max)|$)/is
const INTERVAL = /每隔?(\d+)(秒|分钟|小时)/
const DAILY = /每天\s*(?:(早上|上午|中午|下午|晚上)\s*)?(\d{1,2})\s*点\s*(?:(半)|(\d{1,2})(?!\d|\s*次))?/

/** Lower hours are counted from noon. */
const FIRST_FULL_HOURS: Record<string, number> = { 中午: 11, 下午: 12, 晚上: 12 }

const UNIT_MS: Record<string, number> = { 秒: 1000, 分钟: 60_000, 小时: 3_600_000 }

/** Reads a schedule as people write it, and as the task manager shows it. Fails with a text for the user. */
export function parseScheduleText(text: string): TaskSchedule {
  const [, chineseLimit, englishLimit] = RUN_LIMIT.exec(text) ?? []
  const limit = chineseLimit ?? englishLimit
  const maxRuns = limit === undefined ? undefined : Number(limit)

  const cron = CRON.exec(text)
  if (cron) return { type: 'cron', cronExpr: cron[1]?.trim(), timezone: DEFAULT_TIMEZONE, maxRuns }

  const [, count, unit = ''] = INTERVAL.exec(text) ?? []
  if (count) return { type: 'interval', intervalMs: Number(count) * (UNIT_MS[unit] ?? 0), maxRuns }

  const daily = DAILY.exec(text)
  if (daily) return { type: 'cron', cronExpr: readDailyTime(daily), timezone: DEFAULT_TIMEZONE, maxRuns }

  throw new Error(`无法解析调度描述："${text}"。支持的格式：每隔10秒、每天早上9点、Cron表达式：0 9 * * *`)
}

function readDailyTime([, partOfDay = '', hourText, half, minuteText = '0']: RegExpExecArray): string {
  const minute = half ? 30 : Number(minuteText)
  const hour = toFullHour(Number(hourText), partOfDay)
  if (hour > 23 || minute > 59) throw new Error(`无效的每日执行时间：${hour}点${minute}分`)
  return `${minute} ${hour} * * *`
}

function toFullHour(hour: number, partOfDay: string): number {
  // Twelve at night is the day's first hour.
  if (partOfDay === '晚上' && hour === 12) return 0
  return hour < (FIRST_FULL_HOURS[partOfDay] ?? 0) ? hour + 12 : hour
}
