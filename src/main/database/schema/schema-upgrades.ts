/*
 * Upgrade steps that reshape a table or rewrite rows left by older versions. Each takes an open
 * database and recognises its work by what is still stored, a column or an old value, so no
 * separate record of finished steps is kept. They log only when there was something to change.
 */
import type { Database } from '#main/database/database.ts'
import { cleanupInvalidRecentFiles } from '#main/database/recent-files.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('SystemConfigStore')

/** Older versions kept a provider, a model and an address beside the key. */
export function rebuildWebSearchTable(db: Database): void {
  db.transaction(() => {
    // The provider column marks the older shape. A table without it gives no row here.
    const older = db
      .prepare("SELECT 1 FROM pragma_table_info('tool_config_web_search') WHERE name = 'provider'")
      .get()
    if (!older) return
    logger.info('🔄 迁移 tool_config_web_search 表到新结构（Tavily）')
    // SQLite passes over a row that breaks a constraint under OR IGNORE, such as one with id 2,
    // and that row then goes with the dropped table.
    db.exec(`
      CREATE TABLE tool_config_web_search_new (
        id INTEGER PRIMARY KEY CHECK (id = 1),
        api_key TEXT NOT NULL DEFAULT ''
      );
      INSERT OR IGNORE INTO tool_config_web_search_new (id, api_key)
        SELECT id, api_key FROM tool_config_web_search;
      DROP TABLE tool_config_web_search;
      ALTER TABLE tool_config_web_search_new RENAME TO tool_config_web_search;
    `)
    logger.info('✅ tool_config_web_search 迁移完成')
  })()
}

export function renameCustomerServiceTabs(db: Database): void {
  const types = tryUpdate(db, "UPDATE agent_tabs SET type = 'connector' WHERE type = 'wecom_kf'")
  if (types > 0) logger.info(`🔄 已将 ${types} 个 wecom_kf Tab 迁移为 connector 类型`)
  // Runs apart from the type change, so a refusal there does not hold back the new connector id.
  const ids = tryUpdate(db, "UPDATE agent_tabs SET connector_id = 'smart-kf' WHERE connector_id = 'wecom-kf'")
  if (ids > 0) logger.info(`🔄 已将 ${ids} 个 wecom-kf Tab 迁移为 smart-kf`)
}

/** The tables of some versions refuse the newer value; such rows stay as they are. */
function tryUpdate(db: Database, sql: string): number {
  // One refused row undoes its whole statement, so 0 means either no match or a refusal.
  try {
    return db.prepare(sql).run().changes
  } catch {
    return 0
  }
}

export function replaceRetiredModel(db: Database): void {
  const { changes } = db
    .prepare(`
      UPDATE model_config SET model_id = 'qwen3.6-35b-a3b', model_name = 'qwen3.6-35b-a3b'
      WHERE id = 1 AND model_id = 'qwen3.6-plus'
    `)
    .run()
  if (changes > 0) logger.info('✅ 模型迁移：qwen3.6-plus → qwen3.6-35b-a3b')
}

export function removeInvalidRecentFiles(db: Database): void {
  const count = cleanupInvalidRecentFiles(db)
  if (count > 0) logger.info(`🧹 清理了 ${count} 条不合法的最近文件记录`)
}
