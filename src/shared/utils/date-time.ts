/**
 * Tells the current time in a chosen zone, as text or as separate fields, and writes durations and
 * given moments as text. The offset of a zone comes from `Intl`: a moment is formatted there, its
 * parts are read back as if they were UTC, and the difference is the offset. The detailed result
 * combines that offset with the texts of the plain formatters. The plain formatters fall back to
 * another text when a zone or locale is unknown, while the detailed result throws for an unknown
 * zone.
 */
export interface TimezoneOffset {
  /** UTC minus local time: negative east of UTC. */
  offsetMinutes: number
  /**
   * Whole hours without a sign: 330 minutes give 5.
   */
  offsetHours: number
  offsetSign: '+' | '-'
  /** For example `+08:00`. */
  offsetString: string
}

export interface DetailedDateTime extends TimezoneOffset {
  timestamp: number
  /** The zone's wall clock followed by its offset. */
  iso: string
  timezone: string
  year: number
  /** 1 to 12. */
  month: number
  day: number
  hour: number
  minute: number
  second: number
  /** 0 for Sunday to 6 for Saturday. */
  weekday: number
  /**
   * `full` and `datetime` hold the same text, and `date` includes the weekday.
   */
  formatted: { full: string; date: string; time: string; datetime: string }
}

export interface DateTimeOptions {
  timezone?: string
  locale?: string
  hour12?: boolean
}

const DATE_FIELDS = { year: 'numeric', month: '2-digit', day: '2-digit' } as const
const TIME_FIELDS = { hour: '2-digit', minute: '2-digit', second: '2-digit' } as const

export function getSystemTimezone(): string {
  try {
    // An empty answer leads to the same zone as an error, so callers get a name in either case.
    return Intl.DateTimeFormat().resolvedOptions().timeZone || 'Asia/Shanghai'
  } catch {
    return 'Asia/Shanghai'
  }
}

export function getTimezoneOffset(moment: Date = new Date(), timezone?: string): TimezoneOffset {
  // An empty zone counts as none and means the system's own. Both branches count minutes as UTC
  // minus local time.
  const offsetMinutes = timezone ? getZoneOffsetMinutes(moment, timezone) : moment.getTimezoneOffset()
  const distance = Math.abs(offsetMinutes)
  const offsetHours = Math.floor(distance / 60)
  // Zero takes the plus sign, so UTC reads `+00:00`.
  const offsetSign = offsetMinutes <= 0 ? '+' : '-'
  // Hours and minutes come from the absolute value, because rounding a negative number down would
  // give an hour too many: -330 becomes 5 and 30, then `+05:30`.
  const offsetString = `${offsetSign}${twoDigits(offsetHours)}:${twoDigits(Math.floor(distance % 60))}`
  return { offsetMinutes, offsetHours, offsetSign, offsetString }
}

function getZoneOffsetMinutes(moment: Date, timezone: string): number {
  // The locale fixes the Gregorian calendar and Latin digits, and `h23` makes midnight 00 instead
  // of 24. The numbers read below depend on this.
  const parts = new Intl.DateTimeFormat('en-u-ca-gregory-nu-latn', {
    timeZone: timezone,
    hourCycle: 'h23',
    ...DATE_FIELDS,
    ...TIME_FIELDS,
  }).formatToParts(moment)
  const read = (type: Intl.DateTimeFormatPartTypes) => Number(parts.find((part) => part.type === type)?.value)
  // The formatted parts carry no milliseconds. Adding the moment's own lets them cancel out in the
  // subtraction, which would otherwise leave a fraction of a minute.
  const wallClock = Date.UTC(
    read('year'),
    read('month') - 1,
    read('day'),
    read('hour'),
    read('minute'),
    read('second'),
    moment.getUTCMilliseconds(),
  )
  // At 16:05 UTC, Shanghai's clock read as UTC is 00:05 of the next day, 480 minutes later, so the
  // result is -480.
  return (moment.getTime() - wallClock) / 60_000
}

/**
 * The fallback is UTC: `2024-01-31T16:05:09.123Z` is cut to 19 characters and its `T` becomes a
 * space.
 */
export function formatCurrentTime(options: DateTimeOptions = {}): string {
  return (
    formatNow(options, { ...DATE_FIELDS, ...TIME_FIELDS }) ??
    new Date().toISOString().slice(0, 19).replace('T', ' ')
  )
}

export function formatCurrentDate(
  options: Omit<DateTimeOptions, 'hour12'> & { includeWeekday?: boolean } = {},
): string {
  // An undefined field counts as not asked for, so the weekday is left out.
  const weekday = options.includeWeekday ? 'long' : undefined
  return formatNow(options, { ...DATE_FIELDS, weekday }) ?? new Date().toISOString().slice(0, 10)
}

export function formatCurrentTimeOnly(options: DateTimeOptions = {}): string {
  // The fallback takes the last eight characters of the local timestamp, `HH:MM:SS`.
  return formatNow(options, TIME_FIELDS) ?? formatTimestamp(Date.now()).slice(-8)
}

/** Undefined when the platform doesn't know the zone or the locale. */
function formatNow(
  { timezone, locale = 'zh-CN', hour12 = false }: DateTimeOptions,
  fields: Intl.DateTimeFormatOptions,
): string | undefined {
  try {
    // `hour12` would override `hourCycle`, so only one of them is passed. With `hour12: false`
    // some locales write midnight as 24.
    const clock: Intl.DateTimeFormatOptions = hour12 ? { hour12 } : { hourCycle: 'h23' }
    return new Intl.DateTimeFormat(locale, { timeZone: timezone, ...clock, ...fields }).format()
  } catch {
    return undefined
  }
}

/** Throws for a zone that the platform doesn't know. */
export function getDetailedDateTime(options: DateTimeOptions = {}): DetailedDateTime {
  const timezone = options.timezone || getSystemTimezone()
  const now = new Date()
  const offset = getTimezoneOffset(now, timezone)
  // Its UTC fields read as the zone's wall clock.
  const wallClock = new Date(now.getTime() - offset.offsetMinutes * 60_000)
  // The resolved zone is passed on so that the texts and the numeric fields describe the same one.
  const formatOptions = { ...options, timezone }
  const datetime = formatCurrentTime(formatOptions)
  return {
    timestamp: now.getTime(),
    iso: wallClock.toISOString().replace('Z', offset.offsetString),
    timezone,
    ...offset,
    year: wallClock.getUTCFullYear(),
    month: wallClock.getUTCMonth() + 1,
    day: wallClock.getUTCDate(),
    hour: wallClock.getUTCHours(),
    minute: wallClock.getUTCMinutes(),
    second: wallClock.getUTCSeconds(),
    weekday: wallClock.getUTCDay(),
    formatted: {
      full: datetime,
      date: formatCurrentDate({ ...formatOptions, includeWeekday: true }),
      time: formatCurrentTimeOnly(formatOptions),
      datetime,
    },
  }
}

/** For example `1.5s`, `2m`, `1h 1m 5s`. */
export function formatDuration(milliseconds: number): string {
  if (milliseconds < 0) return '0s'
  if (milliseconds < 60_000) return `${(milliseconds / 1000).toFixed(1)}s`
  // From one minute on, fractions are dropped: 7,205,999 ms are 7205 seconds, that is 2 h, 0 m and
  // 5 s.
  const seconds = Math.floor(milliseconds / 1000)
  const parts = [
    [Math.floor(seconds / 3600), 'h'],
    [Math.floor(seconds / 60) % 60, 'm'],
    [seconds % 60, 's'],
  ] as const
  // Parts of zero are left out, giving `2h 5s`. At least one part remains, since there are 60
  // seconds or more here.
  return parts
    .filter(([count]) => count > 0)
    .map(([count, unit]) => `${count}${unit}`)
    .join(' ')
}

/** Local time, for example `2024-03-01 12:00:00`. */
export function formatTimestamp(timestamp: number): string {
  const date = new Date(timestamp)
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':')
  return `${day} ${time}`
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}
