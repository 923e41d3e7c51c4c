import os from 'node:os'
import { formatCurrentTime, getSystemTimezone } from '#shared/utils/date-time.ts'

export interface RuntimeInfo {
  /** The model id. */
  model: string
  sessionId: string
  os: string
}

export interface RuntimeParams {
  runtimeInfo: RuntimeInfo
  userTimezone: string
  userTime: string
}

/** What changes from message to message: it travels with the user's message, never in the system prompt. */
export function buildRuntimeParams({ model, sessionId }: Omit<RuntimeInfo, 'os'>): RuntimeParams {
  const userTimezone = getSystemTimezone()
  return {
    runtimeInfo: { model, sessionId, os: `${os.platform()} ${os.release()}` },
    userTimezone,
    userTime: formatCurrentTime({ timezone: userTimezone }),
  }
}

export function buildRuntimeLine(runtimeInfo: RuntimeInfo): string {
  const parts = [`model=${runtimeInfo.model}`]
  if (runtimeInfo.sessionId) parts.push(`session=${runtimeInfo.sessionId}`)
  if (runtimeInfo.os) parts.push(`os=${runtimeInfo.os}`)
  return `Runtime: ${parts.join(' | ')}`
}

/** Empty when either value is missing. */
export function buildTimeSection({
  userTimezone,
  userTime,
}: Partial<Pick<RuntimeParams, 'userTimezone' | 'userTime'>>): string[] {
  if (!userTimezone || !userTime) return []
  return ['## 当前时间', '', `时区: ${userTimezone}`, `当前时间: ${userTime}`, '']
}
