/*
 * Keeps the settings of each tab as one row of `agent_tabs` and translates between rows and
 * `TabConfig`. Reads go through `toTabConfig`, which turns numbers into booleans, JSON text into
 * lists and empty columns into absent fields. `saveTabConfig` writes a whole row, while the update
 * functions change single columns and do nothing, without an error, where the id has no row. The
 * title and the pending title belong together: a given title clears the pending one, and
 * `applyAutoTabTitle` works only while it is set. The two copy functions share `copyColumns`,
 * which throws if either tab is missing.
 */
import { createLogger } from '#shared/utils/logger.ts'
import type { TabReplyMode } from '#types/config.ts'
import type { Database } from './database.ts'
import { replaceRow } from './replace-row.ts'

/** `normal`, `connector` and `scheduled_task` tabs as their rows store them. */
export type StoredTabType = 'manual' | 'connector' | 'task'

/** The stored settings of one tab. */
export interface TabConfig {
  id: string
  title: string
  type: StoredTabType
  memoryFile: string | null
  agentName: string | null
  isPersistent: boolean
  createdAt: number
  lastActiveAt: number
  /**
   * For the optional ids and texts, NULL and an empty string in the row both read as absent.
   */
  taskId?: string
  connectorId?: string
  conversationId?: string
  selectedModelConfigId?: string
  selectedImageToolConfigId?: string
  selectedVideoToolConfigId?: string
  workPrompt?: string
  skillWhitelist?: string[]
  workspaceDirs?: string[]
  /**
   * Always a boolean when read. When saving, leaving it out keeps the stored right, while false
   * takes it away; `apiCreated` works the same way.
   */
  fullAccess?: boolean
  replyMode?: TabReplyMode
  boundFolder?: string
  /**
   * True or absent: a stored 0 is never handed out as false.
   */
  fastMode?: true
  sortOrder?: number
  apiCreated?: boolean
  /** The title given at creation, while the tab may still get an automatic one. */
  pendingAutoTitleDefault?: string | null
}

const logger = createLogger('TabConfig')

/**
 * A row as SQLite returns it, with 0 and 1 for booleans and JSON text for the two lists. It must
 * name the columns as the table does, since rows are read with `SELECT *` and nothing checks them
 * against this type.
 */
interface TabRow {
  id: string
  title: string
  type: StoredTabType
  memory_file: string | null
  agent_name: string | null
  is_persistent: number
  created_at: number
  last_active_at: number
  task_id: string | null
  connector_id: string | null
  conversation_id: string | null
  selected_model_config_id: string | null
  selected_image_tool_config_id: string | null
  selected_video_tool_config_id: string | null
  full_access: number | null
  api_created: number | null
  pending_auto_title_default: string | null
  work_prompt: string | null
  skill_whitelist: string | null
  workspace_dirs: string | null
  /**
   * Wider than `TabReplyMode` because the column may hold other text; `toTabConfig` lets only the
   * known modes through.
   */
  reply_mode: string | null
  sort_order: number | null
  bound_folder: string | null
  fast_mode: number | null
}

/**
 * Writes the whole row of a tab that has none yet. Over an existing row, whatever `TabConfig` fields are not
 * written here go back to their defaults: change existing rows with the functions below.
 */
export function saveTabConfig(db: Database, tab: TabConfig): void {
  // Read before the row is replaced, because the old rights and pending title can't be recovered
  // afterwards. It is null for a new tab, and the defaults below then apply.
  const stored = getTabConfig(db, tab.id)
  // With `??`, an explicit false wins over a stored true; only a missing value falls back to the
  // row.
  const fullAccess = tab.fullAccess ?? stored?.fullAccess ?? false
  const apiCreated = tab.apiCreated ?? stored?.apiCreated ?? false
  // `in` tells a field that was left out from one given as null. Left out, the stored pending
  // title is taken over; null ends the waiting for an automatic title.
  const pendingTitle =
    'pendingAutoTitleDefault' in tab ? tab.pendingAutoTitleDefault : stored?.pendingAutoTitleDefault

  // Work prompt, skills, workspace folders, reply mode, bound folder and fast mode are not passed
  // on, even if `tab` carries them, so each needs its own update after the save. A pending title
  // is kept only while it equals the title: `New` with the title `New` stays, `New` with the title
  // `Weather` becomes NULL.
  replaceRow(db, 'agent_tabs', {
    id: tab.id,
    title: tab.title,
    type: tab.type,
    memory_file: tab.memoryFile,
    agent_name: tab.agentName,
    is_persistent: tab.isPersistent ? 1 : 0,
    created_at: tab.createdAt,
    last_active_at: tab.lastActiveAt,
    task_id: tab.taskId || null,
    connector_id: tab.connectorId || null,
    conversation_id: tab.conversationId || null,
    selected_model_config_id: tab.selectedModelConfigId || null,
    selected_image_tool_config_id: tab.selectedImageToolConfigId || null,
    selected_video_tool_config_id: tab.selectedVideoToolConfigId || null,
    full_access: fullAccess ? 1 : 0,
    api_created: apiCreated ? 1 : 0,
    sort_order: tab.sortOrder ?? 0,
    pending_auto_title_default: pendingTitle && pendingTitle === tab.title ? pendingTitle : null,
  })
  logger.info(`💾 已保存 Tab 配置: ${tab.id} (${tab.title})`)
}

/**
 * Null means that the tab has no row. Broken list text inside a row does not lead to null; it only
 * leaves that field absent.
 */
export function getTabConfig(db: Database, tabId: string): TabConfig | null {
  const row = db.prepare<TabRow>('SELECT * FROM agent_tabs WHERE id = ?').get(tabId)
  return row ? toTabConfig(row) : null
}

/** The tabs to restore after a restart, in list order. */
export function getAllPersistentTabs(db: Database): TabConfig[] {
  // Tabs saved without a sort order all get 0, so among them the most recently active one comes
  // first.
  return db
    .prepare<TabRow>(
      'SELECT * FROM agent_tabs WHERE is_persistent = 1 ORDER BY sort_order ASC, last_active_at DESC',
    )
    .all()
    .map(toTabConfig)
}

/**
 * `|| undefined` folds NULL, empty text and, for fast mode, false into an absent value, whereas
 * `fullAccess` and `apiCreated` become false even for NULL. The pending title is handed on as
 * null, so a config that is read here and saved again brings its own pending title and rights, and
 * the stored ones are not consulted.
 */
function toTabConfig(row: TabRow): TabConfig {
  return {
    id: row.id,
    title: row.title,
    type: row.type,
    memoryFile: row.memory_file,
    agentName: row.agent_name,
    isPersistent: row.is_persistent === 1,
    createdAt: row.created_at,
    lastActiveAt: row.last_active_at,
    taskId: row.task_id || undefined,
    connectorId: row.connector_id || undefined,
    conversationId: row.conversation_id || undefined,
    selectedModelConfigId: row.selected_model_config_id || undefined,
    selectedImageToolConfigId: row.selected_image_tool_config_id || undefined,
    selectedVideoToolConfigId: row.selected_video_tool_config_id || undefined,
    workPrompt: row.work_prompt || undefined,
    skillWhitelist: parseStoredList(row.skill_whitelist),
    workspaceDirs: parseStoredList(row.workspace_dirs),
    fullAccess: row.full_access === 1,
    replyMode: row.reply_mode === 'agent' || row.reply_mode === 'direct' ? row.reply_mode : undefined,
    boundFolder: row.bound_folder || undefined,
    fastMode: row.fast_mode === 1 || undefined,
    sortOrder: row.sort_order ?? undefined,
    apiCreated: row.api_created === 1,
    pendingAutoTitleDefault: row.pending_auto_title_default,
  }
}

/**
 * Never throws, since one damaged list would otherwise make `getAllPersistentTabs` fail for every
 * tab. NULL, empty text, broken JSON and JSON that is not an array all give undefined.
 */
function parseStoredList(text: string | null, onInvalid?: () => void): string[] | undefined {
  if (!text) return undefined
  try {
    const value: unknown = JSON.parse(text)
    // Entries of another type are dropped one by one: `[1, null, "/w"]` gives `["/w"]`, and `[1]`
    // gives an empty list.
    return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : undefined
  } catch {
    onInvalid?.()
    return undefined
  }
}

/** An empty list is stored as no value. */
function toStoredList(list: string[] | null | undefined): string | null {
  // Null, undefined and an empty list all lack a length above 0 and become NULL, so readers need
  // to handle only one form of an unset list.
  return list?.length ? JSON.stringify(list) : null
}

/**
 * The default is evaluated on each call, so leaving the time out means now, in milliseconds.
 */
export function updateTabLastActive(db: Database, tabId: string, lastActiveAt = Date.now()): void {
  db.prepare('UPDATE agent_tabs SET last_active_at = ? WHERE id = ?').run(lastActiveAt, tabId)
}

/**
 * Clearing the pending title in the same statement marks the title as final, even if the text is
 * the same as before. An automatic title that arrives later then no longer matches.
 */
export function updateTabTitle(db: Database, tabId: string, title: string): void {
  db.prepare('UPDATE agent_tabs SET title = ?, pending_auto_title_default = NULL WHERE id = ?').run(
    title,
    tabId,
  )
  logger.info(`📝 已更新 Tab 标题: ${tabId} -> ${title}`)
}

/**
 * Sets the generated title unless the tab was renamed while it was being generated. Answers whether it did.
 * Test and write are one statement.
 */
export function applyAutoTabTitle(
  db: Database,
  tabId: string,
  expectedDefaultTitle: string,
  title: string,
): boolean {
  // Both the title and the pending title must still be the expected default. After any given title
  // the pending one is NULL, which equals nothing in SQL, so the row is skipped. Success clears it
  // too, and a second call with the same arguments answers false.
  const { changes } = db
    .prepare(`
      UPDATE agent_tabs SET title = ?, pending_auto_title_default = NULL
      WHERE id = ? AND title = ? AND pending_auto_title_default = ?
    `)
    .run(title, tabId, expectedDefaultTitle, expectedDefaultTitle)
  return changes === 1
}

export function updateTabAgentName(db: Database, tabId: string, agentName?: string | null): void {
  db.prepare('UPDATE agent_tabs SET agent_name = ? WHERE id = ?').run(agentName, tabId)
  logger.info(`👤 已更新 Tab Agent 名字: ${tabId} -> ${agentName || '(默认 Korvane)'}`)
}

/**
 * Sets both names in one statement, so no reader sees the new title with the old agent name. As in
 * `updateTabTitle`, the title counts as given from here on.
 */
export function updateTabIdentity(
  db: Database,
  tabId: string,
  title: string,
  agentName?: string | null,
): void {
  db.prepare(`
    UPDATE agent_tabs SET title = ?, agent_name = ?, pending_auto_title_default = NULL WHERE id = ?
  `).run(title, agentName, tabId)
  logger.info(`👤 已更新 Tab 身份: ${tabId} -> title=${title}, agentName=${agentName || '(默认 Korvane)'}`)
}

/**
 * Touches only the row with the id `default` and does not clear its pending title. An automatic
 * title can then still apply only if the new title equals that pending one.
 */
export function syncDefaultTabMetadata(db: Database, title: string): void {
  db.prepare("UPDATE agent_tabs SET title = ? WHERE id = 'default'").run(title)
  logger.info(`👤 已同步 default Tab 元数据标题: ${title}`)
}

export function updateTabSelectedModelConfigId(db: Database, tabId: string, profileId?: string | null): void {
  // `model_config` is emptied along with the change, also when the selection is cleared with null,
  // so no value there outlives a new choice.
  db.prepare('UPDATE agent_tabs SET selected_model_config_id = ?, model_config = NULL WHERE id = ?').run(
    profileId,
    tabId,
  )
  logger.info(`🤖 已更新 Tab 选择模型配置: ${tabId} -> ${profileId || '(默认)'}`)
}

export function updateTabMemoryFile(db: Database, tabId: string, memoryFile: string): void {
  db.prepare('UPDATE agent_tabs SET memory_file = ? WHERE id = ?').run(memoryFile, tabId)
  logger.info(`🧠 已更新 Tab memory 文件: ${tabId} -> ${memoryFile}`)
}

export function updateTabApiCreated(db: Database, tabId: string, apiCreated: boolean): void {
  // Written as 1 or 0 because the read compares with 1.
  db.prepare('UPDATE agent_tabs SET api_created = ? WHERE id = ?').run(apiCreated ? 1 : 0, tabId)
  logger.info(`🔖 已更新 Tab API 创建标识: ${tabId} -> ${apiCreated}`)
}

export function updateTabWorkPrompt(db: Database, tabId: string, workPrompt?: string | null): void {
  db.prepare('UPDATE agent_tabs SET work_prompt = ? WHERE id = ?').run(workPrompt, tabId)
  // The log gets the length of the prompt and not its text.
  const length = workPrompt ? `${workPrompt.length}字符` : '清空'
  logger.info(`📝 已更新 Tab 工作提示词: ${tabId} (${length})`)
}

export function updateTabSkillWhitelist(db: Database, tabId: string, skills?: string[] | null): void {
  // An empty list and null both end up as NULL. Only the log line tells them apart, with a count
  // of 0 for the first.
  db.prepare('UPDATE agent_tabs SET skill_whitelist = ? WHERE id = ?').run(toStoredList(skills), tabId)
  const count = skills ? `${skills.length}个` : '清空'
  logger.info(`🔧 已更新 Tab Skill 白名单: ${tabId} (${count})`)
}

export function updateTabWorkspaceDirs(db: Database, tabId: string, folders?: string[] | null): void {
  db.prepare('UPDATE agent_tabs SET workspace_dirs = ? WHERE id = ?').run(toStoredList(folders), tabId)
  // The log names the inherited system folders only for null or undefined; an empty list is stored
  // the same way but logs no folder.
  logger.info(`📂 已更新 Tab 工作目录: ${tabId} (${folders ? folders.join(', ') : '继承系统'})`)
}

export function updateTabFullAccess(db: Database, tabId: string, fullAccess: boolean): void {
  db.prepare('UPDATE agent_tabs SET full_access = ? WHERE id = ?').run(fullAccess ? 1 : 0, tabId)
  logger.info(`🔐 已更新 Tab 完全授权: ${tabId} -> ${fullAccess}`)
}

export function updateTabFastMode(db: Database, tabId: string, fastMode: boolean): void {
  // Turning it off stores 0, which `toTabConfig` then reports as absent.
  db.prepare('UPDATE agent_tabs SET fast_mode = ? WHERE id = ?').run(fastMode ? 1 : 0, tabId)
  logger.info(`⚡ 已更新 Tab 问答模式: ${tabId} -> ${fastMode}`)
}

export function updateTabReplyMode(db: Database, tabId: string, replyMode: TabReplyMode): void {
  db.prepare('UPDATE agent_tabs SET reply_mode = ? WHERE id = ?').run(replyMode, tabId)
}

export function updateTabBoundFolder(db: Database, tabId: string, folder?: string | null): void {
  db.prepare('UPDATE agent_tabs SET bound_folder = ? WHERE id = ?').run(folder, tabId)
  logger.info(`📁 已更新 Tab 绑定文件夹: ${tabId} -> ${folder || '(解绑)'}`)
}

/** Answers how many tabs belonged to the connector. */
export function renameTabConnector(db: Database, oldId: string, newId: string): number {
  // All tabs of the old connector move in one statement. The count is 0 if there were none, which
  // is not an error.
  return db.prepare('UPDATE agent_tabs SET connector_id = ? WHERE connector_id = ?').run(newId, oldId).changes
}

/**
 * What a copy took over, with null for an empty value where `TabConfig` has undefined.
 */
export interface TabContextConfig {
  workPrompt: string | null
  workspaceDirs: string[] | null
  fullAccess: boolean
  boundFolder: string | null
}

/**
 * Put into the SQL text of `copyColumns`, because column names can't be bound as parameters. A
 * column added here is copied by both copy functions, but is returned only if `TabContextConfig`
 * and the result of `copyColumns` get it too.
 */
const CONTEXT_COLUMNS = 'work_prompt, workspace_dirs, full_access, bound_folder'
const PROFILE_COLUMNS =
  'selected_model_config_id, selected_image_tool_config_id, selected_video_tool_config_id, skill_whitelist'

/** Gives the target tab the source's working context. What is empty there is cleared here. */
export function copyTabContextConfig(
  db: Database,
  sourceTabId: string,
  targetTabId: string,
): TabContextConfig {
  const context = copyColumns(db, sourceTabId, targetTabId, CONTEXT_COLUMNS)
  const { workPrompt, workspaceDirs, boundFolder } = context
  logger.info(
    `✅ 已复制 Tab 工作上下文配置: ${sourceTabId} -> ${targetTabId} ` +
      `(工作提示词=${workPrompt ? `${workPrompt.length}字符` : '空'}, ` +
      `安全边界=${workspaceDirs?.length ? workspaceDirs.join(', ') : '继承系统'}, ` +
      `项目目录=${boundFolder || '空'})`,
  )
  return context
}

/** As above, with the source's profiles and skills. */
export function copyTabSettings(db: Database, sourceTabId: string, targetTabId: string): TabContextConfig {
  // The result still holds only the four context values; the profiles and skills are copied
  // without being reported.
  return copyColumns(db, sourceTabId, targetTabId, `${CONTEXT_COLUMNS}, ${PROFILE_COLUMNS}`)
}

function copyColumns(
  db: Database,
  sourceTabId: string,
  targetTabId: string,
  columns: string,
): TabContextConfig {
  // Needed before the update: for an unknown source the inner SELECT would yield no row, and
  // SQLite would then set the target's columns to NULL.
  const source = getTabConfig(db, sourceTabId)
  if (!source) throw new Error(`源 Tab 配置不存在: ${sourceTabId}`)
  // The same list stands on both sides, so each column receives its own counterpart. The values
  // move inside the database as they are, NULL included, which is how empty settings of the source
  // clear those of the target.
  const { changes } = db
    .prepare(
      `UPDATE agent_tabs SET (${columns}) = (SELECT ${columns} FROM agent_tabs WHERE id = ?) WHERE id = ?`,
    )
    .run(sourceTabId, targetTabId)
  // No changed row means that the target does not exist, so nothing was written when this throws.
  if (changes !== 1) throw new Error(`目标 Tab 配置不存在: ${targetTabId}`)
  // Built from the parsed source and not from the target, so a list that can't be parsed is
  // reported as null.
  return {
    workPrompt: source.workPrompt ?? null,
    workspaceDirs: source.workspaceDirs ?? null,
    fullAccess: source.fullAccess ?? false,
    boundFolder: source.boundFolder ?? null,
  }
}

export function updateTabSortOrder(db: Database, tabs: readonly { id: string; sortOrder: number }[]): void {
  // Prepared once and run for each tab. The transaction keeps a failure halfway from leaving a mix
  // of old and new positions; ids without a row are passed over.
  const statement = db.prepare('UPDATE agent_tabs SET sort_order = ? WHERE id = ?')
  db.transaction(() => {
    for (const { id, sortOrder } of tabs) statement.run(sortOrder, id)
  })()
}

export function deleteTabConfig(db: Database, tabId: string): void {
  db.prepare('DELETE FROM agent_tabs WHERE id = ?').run(tabId)
  logger.info(`🗑️ 已删除 Tab 配置: ${tabId}`)
}

export function deleteNonPersistentTabs(db: Database): void {
  // Goes by the stored flag alone, so it also removes tabs that are still in use at the time of
  // the call.
  const { changes } = db.prepare('DELETE FROM agent_tabs WHERE is_persistent = 0').run()
  logger.info(`🧹 已清理 ${changes} 个非持久化 Tab`)
}
