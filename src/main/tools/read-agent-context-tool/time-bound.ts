/** Smaller numbers count seconds. */
const FIRST_MILLISECONDS = 1e12

/** Epoch milliseconds. Nothing for what isn't a time. */
export function parseTimeParam(value: string | number | undefined): number | undefined {
  const time = readTime(value)
  return time && !Number.isNaN(new Date(time).getTime()) ? time : undefined
}

function readTime(value: string | number | undefined): number | undefined {
  const number = Number(value)
  if (!Number.isNaN(number)) return number < FIRST_MILLISECONDS ? number * 1000 : number
  // Without this, a text with any number in it would pass for a date.
  return /^\s*\d{4}-\d/.test(String(value)) ? Date.parse(String(value)) : undefined
}

/** Such as 2025/1/5 09:03:07, in the host's time zone unless one is given. */
export function formatTime(time: number, timeZone?: string): string {
  return new Date(time).toLocaleString('zh-CN', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
  })
}
