import type { ShellWindow } from '#main/shell/desktop-shell.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('WebContents')

/** What sending needs of a window, or of the page in it. */
export type EventReceiver = Pick<ShellWindow, 'isDestroyed' | 'send'>

/** Sends an event to the window's page. A closed or reloading window never makes the sender fail. */
export function sendToWindow(
  window: EventReceiver | null | undefined,
  eventName: string,
  data?: unknown,
): boolean {
  if (!window || window.isDestroyed()) {
    logger.warn(`无法发送消息到 ${eventName}：窗口不可用`)
    return false
  }
  return safeSend(window, eventName, data)
}

export function safeSend(page: EventReceiver | null | undefined, eventName: string, data?: unknown): boolean {
  if (!page || page.isDestroyed()) {
    logger.warn(`无法发送消息到 ${eventName}：WebContents 不可用`)
    return false
  }
  try {
    page.send(eventName, data)
    return true
  } catch (error) {
    logger.error(`发送消息失败 (${eventName}):`, error)
    return false
  }
}

/** Answers how many pages were sent to. */
export function broadcastToWebContents(pages: EventReceiver[], eventName: string, data?: unknown): number {
  return pages.filter((page) => safeSend(page, eventName, data)).length
}

export function broadcastToWindows(
  windows: (EventReceiver | null | undefined)[],
  eventName: string,
  data?: unknown,
): number {
  const open = windows.filter((window) => window != null && !window.isDestroyed()) as EventReceiver[]
  return broadcastToWebContents(open, eventName, data)
}

export function createSender(page: EventReceiver | null | undefined) {
  return (eventName: string, data?: unknown) => safeSend(page, eventName, data)
}

export function createWindowSender(window: EventReceiver | null | undefined) {
  return (eventName: string, data?: unknown) => sendToWindow(window, eventName, data)
}
