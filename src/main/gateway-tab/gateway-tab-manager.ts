/*
 * Opens, names, orders, copies and closes tabs. At the start createDefaultTab has to run before
 * loadPersistentTabs, so that the stored row of the main tab is merged into an open tab. Later
 * tabs come through createTab, copies included, or through getOrCreateTaskTab, which finds the tab
 * of a task again by its id. Conversations are left to the histories object, which works on the
 * same map. Several methods just log a failed write to a row, so the live record can be ahead of
 * the table until a restart.
 */
import { existsSync } from 'node:fs'
import type { CreateTabOptions, TabRegistry } from '#main/base/gateway.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import * as rows from '#main/database/tab-config.ts'
import type { TabManagerHost } from '#main/gateway/contract.ts'
import { createScheduledTaskTool } from '#main/scheduled-tasks/scheduled-task-tool.ts'
import { canApplyAutoTabTitle, isAutoTabTitleEligible } from '#main/tab-auto-title.ts'
import {
  copyMemory,
  createTabMemoryFile,
  deleteTabMemoryFile,
  getMemoryFilePath,
} from '#main/tools/memory-tool/memory-files.ts'
import { resolveBoundFolderPath } from '#main/utils/path-security.ts'
import { toAgentTabSummary } from '#shared/agent-tab-summary.ts'
import { DEFAULT_AGENT_NAME, MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { MAX_TABS } from '#shared/constants/app-info.ts'
import { generateExecutionId, generateTabId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import type { TabUpdate } from '#types/event-payloads.ts'
import { createMainTab, readStoredTab, storeTab } from './stored-tabs.ts'
import { TabHistories } from './tab-histories.ts'
import { compareTabs, getOrderOfNewTab, placeBehind } from './tab-order.ts'

const logger = createLogger('TabManager')

/** The numbered titles of agents that belong to a chat conversation or a task. */
const OTHER_AGENT_TITLE = 'Agent'

/**
 * Every open agent. Its records are live: the rest of the host reads them and changes some fields in place. Those of
 * persistent tabs are mirrored in the table `agent_tabs`, and the page is told of every change.
 */
export class GatewayTabManager implements TabRegistry {
  readonly #host: TabManagerHost
  readonly #db = SystemConfigStore.getInstance().getDb()
  readonly #tabs = new Map<string, AgentTab>()
  readonly #histories: TabHistories
  /**
   * Grows with each id that createTab hands out and never goes down, so closing a tab does not
   * free its number.
   */
  #createdTabs = 0

  constructor(host: TabManagerHost) {
    this.#host = host
    this.#histories = new TabHistories(host, this.#tabs)
  }

  getTabs(): ReadonlyMap<string, AgentTab> {
    return this.#tabs
  }

  getTab(tabId: string): AgentTab | undefined {
    return this.#tabs.get(tabId)
  }

  getAllTabs(): AgentTab[] {
    // The array is new and may be sorted freely, but the tabs in it are the live records.
    return [...this.#tabs.values()].sort(compareTabs)
  }

  findTabByConversationKey(conversationKey: string): AgentTab | undefined {
    return [...this.#tabs.values()].find((tab) => tab.conversationKey === conversationKey)
  }

  /** Opens the main tab. Its history follows when the page can show it. */
  createDefaultTab(): void {
    const row = rows.getTabConfig(this.#db, MAIN_TAB_ID)
    const tab = createMainTab(row)
    const { title, agentName } = tab
    this.#tabs.set(tab.id, tab)
    logger.info('🏠 default Tab 初始化身份:', { title, agentName })
    try {
      // An existing row is rewritten just when the tab has a name and the row disagrees with it. A
      // row with the title `Ann` and no name, for example, gets `Ann` as its name too.
      if (!row) storeTab(this.#db, tab)
      else if (agentName && (row.title !== title || row.agentName !== agentName)) {
        rows.updateTabIdentity(this.#db, tab.id, title, agentName)
      }
    } catch (error) {
      // The main tab is already in the map, so it stays usable even when its row can't be written.
      logger.error('❌ 保存 Tab 配置失败:', error)
    }
    // Not awaited, so the start goes on meanwhile. Nobody here would catch a rejection; failures
    // have to be handled inside.
    void this.#histories.loadDefaultTabHistory()
  }

  /**
   * Opens the tabs of earlier runs, before any message can come for one of them. Their histories are read when somebody
   * asks for them.
   */
  loadPersistentTabs(): void {
    try {
      const stored = rows.getAllPersistentTabs(this.#db)
      // Numbered titles with this base count as generated, not chosen. If it is `Old name`, a
      // stored `Old name 4` comes back under the default name as number 4.
      const legacyBaseName = SystemConfigStore.getInstance().getNameConfig().agentName
      for (const row of stored) {
        // Caught row by row, so that an unreadable one costs its own tab and not those after it.
        try {
          this.#restore(readStoredTab(this.#db, row, legacyBaseName))
        } catch (error) {
          logger.error(`❌ 恢复 Tab 失败: ${row.id}`, error)
        }
      }
    } catch (error) {
      logger.error('❌ 加载持久化 Tab 失败:', error)
    }
  }

  /**
   * Adds a stored tab or brings an open one in line with its row. The second way is that of the
   * main tab, which is open before the rows are read.
   */
  #restore(stored: AgentTab): void {
    const open = this.#tabs.get(stored.id)
    if (!open) {
      this.#tabs.set(stored.id, stored)
      this.notifyTabCreated(stored)
      return
    }
    const { title, agentName, sortOrder, createdAt, lastActiveAt } = stored
    // An empty or null name is treated as undefined, so that this difference alone doesn't pass
    // for a renaming.
    const isRenamed = open.title !== title || (open.agentName || undefined) !== agentName
    // Assigned into the open record, since others may hold it. Its messages and its loading state
    // stay as they are.
    Object.assign(open, { title, agentName, sortOrder, createdAt, lastActiveAt })
    if (!isRenamed) return
    logger.warn('🔄 已从持久化配置纠正现有 Tab 身份:', { id: open.id, title, agentName })
    this.#notify({ tabId: open.id, title, agentName: agentName ?? null })
  }

  async createTab(options: CreateTabOptions = {}): Promise<AgentTab> {
    // The tabs of tasks count towards the limit as well.
    if (this.#tabs.size >= MAX_TABS) throw new Error(`最多只能创建 ${MAX_TABS} 个窗口`)
    const { type = 'normal' } = options
    const isNormal = type === 'normal'
    const boundFolder =
      options.boundFolder == null ? options.boundFolder : resolveBoundFolderPath(options.boundFolder)
    // Null after something else was asked for means that the path was refused. An explicit null is
    // a valid choice of no folder and passes, as does undefined; an empty string is resolved like
    // a path and refused.
    if (boundFolder === null && options.boundFolder !== null) {
      throw new Error('项目目录不存在、不是文件夹，或不符合当前运行模式的目录限制')
    }

    // The first that isn't empty wins. A given agent name serves as title for normal tabs alone;
    // others without a title get a numbered one.
    const title =
      options.title ||
      (isNormal && options.agentName) ||
      this.generateUniqueTabName(isNormal ? DEFAULT_AGENT_NAME : OTHER_AGENT_TITLE)
    const id = generateTabId(++this.#createdTabs)
    const now = Date.now()
    // For `memoryFile` and `agentName` undefined asks for the default, while null is kept and
    // means none. The default file is named after the id. The default name is the given title, and
    // just for normal tabs.
    const tab: AgentTab = {
      id,
      title,
      type,
      messages: [],
      isLoading: false,
      createdAt: now,
      lastActiveAt: now,
      conversationKey: options.conversationKey,
      connectorId: options.connectorId,
      conversationId: options.conversationId,
      taskId: options.taskId,
      memoryFile: options.memoryFile === undefined ? `memory-${id}.md` : options.memoryFile,
      // What a person calls an agent is its name. The title of a chat or a task is none.
      agentName: options.agentName === undefined && isNormal ? options.title || undefined : options.agentName,
      isPersistent: options.isPersistent ?? type !== 'scheduled_task',
      apiCreated: options.apiCreated === true,
      groupName: options.groupName,
      boundFolder,
      workPrompt: options.workPrompt ?? undefined,
      workspaceDirs: options.workspaceDirs,
      fullAccess: options.fullAccess === true,
    }
    // Stored before it is registered and announced. If the row can't be written, the error leaves
    // here while neither the map nor the page has seen the tab.
    if (tab.isPersistent) this.#store(tab, options)
    this.#tabs.set(id, tab)
    logger.info('创建新 Tab:', id, title, type, tab.isPersistent ? '(持久化)' : '(临时)')
    // The tab can already be found while this is awaited. A missing memory file is logged and
    // doesn't undo the tab.
    if (tab.isPersistent && tab.memoryFile) {
      await createTabMemoryFile(id, tab.memoryFile).catch((error) =>
        logger.error('❌ 创建 Tab memory 文件失败:', error),
      )
    }
    this.notifyTabCreated(tab)
    return tab
  }

  /**
   * Whole or not at all. The checks of what a tab may do read its row: without one, a customer's tab would have the
   * rights of the user's own.
   */
  #store(tab: AgentTab, options: CreateTabOptions): void {
    // If eligible, the title is also stored as the pending default. getPendingAutoTitleDefault
    // compares it with the current title later.
    const isTitlePending = isAutoTabTitleEligible({
      type: tab.type,
      titleWasExplicit: Boolean(options.title),
      hasAgentName: Boolean(options.agentName),
      apiCreated: Boolean(tab.apiCreated),
      isPersistent: true,
    })
    // Worked out while the tab is not in the map yet, so it is placed among the others alone, and
    // set before storeTab reads it. With just the main tab at 0, a normal tab gets -1000 and the
    // next one -2000.
    tab.sortOrder = getOrderOfNewTab(tab, [...this.#tabs.values()])
    const { workPrompt, workspaceDirs } = options
    // `transaction` returns a function, hence the call at the end. An error in one of the updates
    // also takes back the row that storeTab wrote.
    this.#db.transaction(() => {
      storeTab(this.#db, tab, isTitlePending ? tab.title : undefined)
      // Undefined skips the write; null goes through as a value of its own.
      if (workPrompt !== undefined) rows.updateTabWorkPrompt(this.#db, tab.id, workPrompt)
      if (workspaceDirs !== undefined) rows.updateTabWorkspaceDirs(this.#db, tab.id, workspaceDirs)
      if (tab.boundFolder !== undefined) rows.updateTabBoundFolder(this.#db, tab.id, tab.boundFolder)
    })()
    logger.info(`💾 Tab 配置已持久化: ${tab.id}`)
  }

  /**
   * The main tab counts as the first, so the first tab created is number 2, and after three
   * created tabs counting begins at 5. Numbers in use are skipped. The title is free at the time
   * of the call but not reserved.
   */
  generateUniqueTabName(baseName: string, firstNumber = this.#createdTabs + 2): string {
    const titles = new Set([...this.#tabs.values()].map((tab) => tab.title))
    let number = firstNumber
    while (titles.has(`${baseName} ${number}`)) number++
    return `${baseName} ${number}`
  }

  /** The copy stands right behind its source. It exists even when a part of the source can't be copied. */
  async duplicateTab(sourceTabId: string): Promise<AgentTab> {
    const source = this.#tabs.get(sourceTabId)
    if (!source) throw new Error(`源 Tab 不存在: ${sourceTabId}`)
    // A title of digits alone would be left empty, so it stays whole: a copy of `2024` is called
    // `2024` with a number behind it.
    const baseName = withoutNumber(source.title) || source.title
    // The copy is a normal, stored tab whatever the source is. If this fails, for example at the
    // limit, no copy exists and the error reaches the caller.
    const tab = await this.createTab({ title: this.generateUniqueTabName(baseName), isPersistent: true })
    // Settings and conversation are tried apart, so a failure of one is logged and the other is
    // still copied.
    try {
      // With the source at -1000 the copy gets -999, and a main tab at 0 moves to 1. Just the tabs
      // returned as moved have their order written.
      const moved = placeBehind(source, tab, this.#tabs.values())
      rows.updateTabSortOrder(
        this.#db,
        moved.map(({ id, sortOrder = 0 }) => ({ id, sortOrder })),
      )
      // Other tabs have no row to copy from.
      if (source.isPersistent) Object.assign(tab, rows.copyTabSettings(this.#db, source.id, tab.id))
      logger.info(`✅ 已复制 Tab 配置: ${source.id} → ${tab.id}`)
    } catch (error) {
      logger.error('❌ 复制 Tab 配置失败:', error)
    }
    try {
      await this.#copyConversation(source, tab)
    } catch (error) {
      logger.error('❌ 复制聊天记录失败:', error)
    }
    // Placing the copy can shift other tabs, so their order is sent along with the settings that
    // the copy has received since it was announced.
    for (const other of this.#tabs.values()) {
      const { id, title, sortOrder, boundFolder, workPrompt, workspaceDirs, fullAccess } = other
      if (id === MAIN_TAB_ID) continue
      this.#notify({ tabId: id, title, sortOrder, boundFolder, workPrompt, workspaceDirs, fullAccess })
    }
    // Comes after the copying, so that the messages read are the copied ones, and after the page
    // has been told of the tab.
    await this.loadTabHistory(tab.id, true)
    return tab
  }

  async #copyConversation(source: AgentTab, tab: AgentTab): Promise<void> {
    await this.#host.getSessionManager().copySession(source.id, tab.id)
    // A tab without a memory of its own uses that of the main tab.
    if (!rows.getTabConfig(this.#db, source.id)?.memoryFile || !tab.memoryFile) return
    // When the source's file is gone, the copy keeps the one that createTab made for it.
    if (existsSync(getMemoryFilePath(source.id))) await copyMemory(source.id, tab.memoryFile)
  }

  copyCloneContextConfig(sourceTabId: string, targetTabId: string): void {
    if (!this.#tabs.has(sourceTabId)) throw new Error(`源 Tab 不存在: ${sourceTabId}`)
    const target = this.#tabs.get(targetTabId)
    if (!target) throw new Error(`目标 Tab 不存在: ${targetTabId}`)
    // The row is copied first, and the values it returns go to the live record and the page, so
    // the three agree.
    const context = rows.copyTabContextConfig(this.#db, sourceTabId, targetTabId)
    Object.assign(target, context)
    this.#notify({ tabId: targetTabId, ...context })
  }

  /** The tab in which a scheduled task runs. It is gone after a restart. */
  getOrCreateTaskTab(taskId: string, taskName: string): AgentTab {
    // The id is derived from the task, so a later run finds its tab again.
    const id = `task-tab-${taskId}`
    const open = this.#tabs.get(id)
    if (open) {
      this.updateTabTitle(id, taskName)
      return open
    }
    const now = Date.now()
    // `isPersistent` stays unset, which keeps the updating methods from writing a row for it.
    // `isLocked` together with `taskId` makes closeTab pause the task.
    const tab: AgentTab = {
      id,
      title: taskName,
      messages: [],
      isLoading: false,
      isLocked: true,
      createdAt: now,
      lastActiveAt: now,
      taskId,
    }
    this.#tabs.set(id, tab)
    logger.info('创建任务专属 Tab:', id, taskName)
    this.notifyTabCreated(tab)
    return tab
  }

  updateTabIdentity(tabId: string, title: string, agentName: string | null | undefined): void {
    const tab = this.#tabs.get(tabId)
    if (!tab) return
    // Record and page change before the row. If the write fails, the new identity holds until a
    // restart.
    Object.assign(tab, { title, agentName })
    this.#notify({ tabId, title, agentName: agentName ?? null })
    if (!tab.isPersistent) return
    try {
      rows.updateTabIdentity(this.#db, tabId, title, agentName)
    } catch (error) {
      logger.error('❌ 更新 Tab 身份到数据库失败:', error)
    }
  }

  updateTabTitle(tabId: string, title: string, groupName?: string): void {
    const tab = this.#tabs.get(tabId)
    // The same title ends here without an event or a write, so a group name is taken over just
    // along with a new title.
    if (!tab || tab.title === title) return
    tab.title = title
    tab.groupName = groupName ?? tab.groupName
    this.#notify({ tabId, title })
    if (!tab.isPersistent) return
    try {
      rows.updateTabTitle(this.#db, tabId, title)
    } catch (error) {
      logger.error('❌ 更新 Tab 标题到数据库失败:', error)
    }
  }

  /** The title that an automatic one may replace. */
  getPendingAutoTitleDefault(tabId: string): string | undefined {
    const title = this.#tabs.get(tabId)?.title
    // The stored default counts while it is still the title, so a renaming is enough to end it. A
    // tab without a row has none.
    return title && rows.getTabConfig(this.#db, tabId)?.pendingAutoTitleDefault === title ? title : undefined
  }

  /**
   * False when the tab was renamed meanwhile, or closed. Agents call each other by their titles, so a second one of the
   * same title gets a number.
   */
  applyAutoTabTitle(tabId: string, expectedDefaultTitle: string, generatedTitle: string): boolean {
    const tab = this.#tabs.get(tabId)
    if (
      !tab ||
      !canApplyAutoTabTitle(tab.title, this.getPendingAutoTitleDefault(tabId), expectedDefaultTitle)
    ) {
      return false
    }
    const isTaken = [...this.#tabs.values()].some((other) => other.title === generatedTitle)
    // Counting starts at 2 instead of at the number of created tabs, so a second `Weather` becomes
    // `Weather 2`.
    const title = isTaken ? this.generateUniqueTabName(generatedTitle, 2) : generatedTitle
    // Unlike in updateTabTitle the row goes first: when it refuses, neither the live title nor the
    // page has changed.
    if (!rows.applyAutoTabTitle(this.#db, tabId, expectedDefaultTitle, title)) return false
    tab.title = title
    this.#notify({ tabId, title })
    logger.info(`🏷️ 已自动生成 Tab 标题: ${tabId} -> ${title}`)
    return true
  }

  updateTabActivity(tabId: string): void {
    const tab = this.#tabs.get(tabId)
    if (!tab) return
    const lastActiveAt = Date.now()
    // Written first and without a catch, so a failure reaches the caller before the record or the
    // page has changed.
    if (tab.isPersistent) rows.updateTabLastActive(this.#db, tabId, lastActiveAt)
    tab.lastActiveAt = lastActiveAt
    this.#notify({ tabId, lastActiveAt })
  }

  /** Removes the tab with its memory and its history. Only a runtime that can't be ended keeps it open. */
  async closeTab(tabId: string): Promise<void> {
    if (tabId === MAIN_TAB_ID) throw new Error('不能关闭默认窗口')
    const tab = this.#tabs.get(tabId)
    if (!tab) throw new Error('窗口不存在')

    // Pausing comes while the tab is still open. A tab that carries a task id but isn't locked
    // leaves its task alone.
    if (tab.isLocked && tab.taskId) await this.#pauseTask(tab.taskId)
    // From here on no message may reach it: a chat's next one opens a new tab.
    this.#tabs.delete(tabId)
    try {
      await this.#host.destroySessionRuntime(tabId)
    } catch (error) {
      // The same record goes back under its id. Memory, history and row have not been touched yet,
      // so the tab is as it was.
      this.#tabs.set(tabId, tab)
      throw error
    }
    if (tab.memoryFile) await deleteTabMemoryFile(tabId, tab.memoryFile)
    // With the runtime ended there is no way back: a failure with the history or the row is
    // logged, and the closing goes on.
    try {
      await this.#host.getSessionManager().clearSession(tabId)
      logger.info(`🗑️ 已清空 Tab session 文件: ${tabId}`)
    } catch (error) {
      logger.error('❌ 清空 Tab session 文件失败:', error)
    }
    try {
      if (tab.isPersistent) rows.deleteTabConfig(this.#db, tabId)
    } catch (error) {
      logger.error('❌ 删除 Tab 配置失败:', error)
    }
    // Carries the title because the tab can no longer be looked up by its id.
    this.#notify({ tabId, title: tab.title, deleted: true })
    logger.info(`关闭 Tab: ${tabId}`)
  }

  async #pauseTask(taskId: string): Promise<void> {
    logger.info('检测到任务 Tab 关闭，暂停任务:', taskId)
    const request = { action: 'pause', taskId }
    // A refusal comes back as `isError`, is logged and doesn't stop the closing. An exception
    // would leave closeTab before the tab is taken out.
    const result = await createScheduledTaskTool().execute(generateExecutionId('pause-task'), request)
    if (result.isError) logger.error('暂停任务失败:', result.content)
    else logger.info('任务已暂停:', taskId)
  }

  notifyTabCreated(tab: AgentTab): void {
    this.#host.pageEvents.send('tab:created', { tab: toAgentTabSummary(tab) })
  }

  #notify(update: TabUpdate): void {
    this.#host.pageEvents.send('tab:updated', update)
  }

  loadTabHistory(tabId: string, isActiveTab?: boolean, forceRefresh?: boolean) {
    return this.#histories.loadTabHistory(tabId, isActiveTab, forceRefresh)
  }

  checkAndSendWelcomeMessage(): Promise<void> {
    return this.#histories.checkAndSendWelcomeMessage()
  }
}

function withoutNumber(title: string): string {
  // The lookbehind lets a match begin just at the first digit of a run, so long runs elsewhere in
  // the title aren't tried from each of their digits. Digits attached to a word go too: `abc12`
  // becomes `abc`.
  const name = title.trimEnd().replace(/(?<!\d)\d+$/, '')
  return name.trimEnd()
}
