import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { DesktopShell, ShellWindow } from '#main/shell/desktop-shell.ts'
import { raiseWindow } from '#main/shell/raise-window.ts'
import type { PageEvents } from '#main/utils/page-events.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { formatTaskDuration, sanitizeNotificationError } from './notice-texts.ts'

const logger = createLogger('TaskCompletionNotifier')

/** Nobody goes away from a shorter run. */
const TASK_COMPLETION_NOTIFICATION_MIN_DURATION_MS = 60_000

export interface NotifierOptions {
  pageEvents: PageEvents
  /** Without one, marks are still made. */
  window?: ShellWindow
  /** Absent where the desktop shows no notifications. */
  notify?: DesktopShell['notify']
  getTab(tabId: string): AgentTab | undefined
}

/** The end of a run that the user started from the window. */
export interface TaskCompletion {
  tabId: string
  status: 'success' | 'failed'
  /** When the message was admitted. */
  startedAt: number
  hasToolCalls: boolean
  error?: string
}

/**
 * Tells the user that an agent has finished its work: by a mark on its tab, which stays until the page has shown the
 * tab, and by a notification of the desktop when the run was long and nobody was looking.
 */
export class TaskCompletionNotifier {
  readonly #options: NotifierOptions
  /** In the order in which the marks were made. */
  readonly #unreadTabIds = new Set<string>()
  /** The tab that a click asked for, until the page has switched to it: it may still be loading. */
  #pendingOpenTabId: string | undefined

  constructor(options: NotifierOptions) {
    this.#options = options
  }

  get #window(): ShellWindow | undefined {
    const { window } = this.#options
    return window?.isDestroyed() ? undefined : window
  }

  getUnreadTaskCompletionTabIds(): string[] {
    for (const tabId of this.#unreadTabIds) {
      if (!this.#options.getTab(tabId)) this.#unreadTabIds.delete(tabId)
    }
    return [...this.#unreadTabIds]
  }

  /** False when the tab had no mark. */
  acknowledgeTaskCompletionUnread(tabId: string): boolean {
    return this.#unreadTabIds.delete(tabId)
  }

  getPendingOpenTab(): { tabId: string } | undefined {
    const tabId = this.#pendingOpenTabId
    if (tabId !== undefined && this.#options.getTab(tabId)) return { tabId }
    this.#pendingOpenTabId = undefined
    return undefined
  }

  /** False when another tab, or none, is to be opened. */
  acknowledgeOpenTab(tabId: string): boolean {
    if (!tabId || tabId !== this.#pendingOpenTabId) return false
    this.#pendingOpenTabId = undefined
    return true
  }

  /** Answers whether a notification was shown. Never fails. */
  notify(completion: TaskCompletion): boolean {
    try {
      const tab = this.#options.getTab(completion.tabId)
      if (!tab || !completion.hasToolCalls || !isOrdinaryTab(tab)) return false
      this.#markUnread(completion)

      const { notify } = this.#options
      const duration = Date.now() - completion.startedAt
      if (!notify || duration <= TASK_COMPLETION_NOTIFICATION_MIN_DURATION_MS) return false
      if (!this.#window || isLookedAt(this.#window) || !isEnabled()) return false
      notify({ ...describe(completion, tab, duration), onClick: () => void this.openTab(tab.id) })
      return true
    } catch (error) {
      logger.warn('任务完成通知失败:', error)
      return false
    }
  }

  #markUnread({ tabId, status }: TaskCompletion): void {
    if (this.#unreadTabIds.has(tabId)) return
    this.#unreadTabIds.add(tabId)
    this.#options.pageEvents.send('task-completion:unread', { tabId, status })
  }

  /** Brings the window up and has the page switch to the tab. */
  async openTab(tabId: string): Promise<void> {
    this.#pendingOpenTabId = tabId
    const window = this.#window
    if (!window) return
    try {
      await raiseWindow(window)
      const { getTab, pageEvents } = this.#options
      if (getTab(tabId)) pageEvents.send('task-notification:open-tab', { tabId })
    } catch (error) {
      logger.warn('打开任务标签失败:', error)
    }
  }
}

/** Runs of chat conversations, scheduled tasks and API clients are followed elsewhere. */
function isOrdinaryTab({ type = 'normal', apiCreated }: AgentTab): boolean {
  return type === 'normal' && !apiCreated
}

function isLookedAt(window: ShellWindow): boolean {
  return window.isVisible() && !window.isMinimized() && window.isFocused()
}

function isEnabled(): boolean {
  return SystemConfigStore.getInstance().getAppSetting('task_completion_notification_enabled') !== 'false'
}

function describe({ status, error }: TaskCompletion, { title }: AgentTab, duration: number) {
  return status === 'failed'
    ? { title: 'Korvane · 任务执行失败', body: `${title} · ${sanitizeNotificationError(error)}` }
    : { title: 'Korvane · 任务执行完成', body: `${title} · 用时 ${formatTaskDuration(duration)}` }
}
