/*
 * Databases of older versions are brought up to the present tables by a series of small upgrades.
 * Each looks at what is there before it changes anything, so the whole series can run at every
 * start. Each also runs in its own attempt, which turns an error into a warning and lets the next
 * one go on.
 */
import { createLogger } from '#shared/utils/logger.ts'
import { addMissingColumn, hasColumn } from './columns.ts'
import type { Database } from './database.ts'

const logger = createLogger('SystemConfigStore')

/** Runs one upgrade. Its failure is logged and holds up neither the others nor the start. */
export function attempt(failure: string, upgrade: () => void): void {
  // Only errors thrown during the call are caught, so an upgrade must do its work synchronously.
  try {
    upgrade()
  } catch (error) {
    logger.warn(failure, error)
  }
}

export function runMigrations(db: Database): void {
  attempt('⚠️ tool_config_web_search 迁移检查失败:', () => rebuildWebSearchTable(db))
  attempt('⚠️ 数据库迁移检查失败（表可能不存在）:', () => {
    // The array makes all four calls before the result is looked at. Joined with `||`, they would
    // stop at the first column added and leave the others for a later start.
    const added = [
      addColumn(db, 'model_config', 'provider_type', "TEXT NOT NULL DEFAULT 'qwen'"),
      addColumn(db, 'model_config', 'context_window', 'INTEGER'),
      addColumn(db, 'model_config', 'last_fetched', 'INTEGER'),
      addColumn(db, 'model_config', 'api_type', "TEXT NOT NULL DEFAULT 'openai-completions'"),
    ]
    if (added.includes(true)) logger.info('✅ 数据库迁移完成')
  })
  attempt('⚠️ max_tokens 迁移检查失败:', () => {
    if (addColumn(db, 'model_config', 'max_tokens', 'INTEGER')) logger.info('✅ max_tokens 字段迁移完成')
  })
  attempt('⚠️ name_config 迁移检查失败:', () => {
    if (addColumn(db, 'name_config', 'user_name_customized', 'INTEGER NOT NULL DEFAULT 0')) {
      logger.info('✅ name_config user_name_customized 迁移完成')
    }
  })
  attempt('⚠️ connector_pairing 迁移检查失败:', () => {
    // SQLite adds a NOT NULL column to an existing table only with a default that isn't null,
    // hence the 0; the two texts may stay null.
    const columns = { is_admin: 'INTEGER NOT NULL DEFAULT 0', user_name: 'TEXT', open_id: 'TEXT' }
    for (const [column, type] of Object.entries(columns)) {
      if (addColumn(db, 'connector_pairing', column, type)) {
        logger.info(`✅ connector_pairing ${column} 迁移完成`)
      }
    }
  })
  attempt('⚠️ tool_config_image_generation 迁移检查失败:', () => {
    addMissingColumn(db, 'tool_config_image_generation', 'provider', "TEXT NOT NULL DEFAULT 'gemini'")
  })
  attempt('⚠️ 模型迁移失败:', () => replaceRetiredModel(db))
}

/**
 * Answers whether the column was added, so that callers report success only after a real change.
 */
function addColumn(db: Database, table: string, column: string, type: string): boolean {
  return addMissingColumn(db, table, column, type, () =>
    logger.info(`🔄 迁移数据库：添加 ${column} 字段到 ${table} 表`),
  )
}

/** Older versions kept a provider, a model and an address beside the key. */
function rebuildWebSearchTable(db: Database): void {
  // The provider column marks the old form. The rebuilt table has none, so the next start ends
  // here.
  if (!hasColumn(db, 'tool_config_web_search', 'provider')) return
  logger.info('🔄 迁移 tool_config_web_search 表到新结构（Tavily）')
  // Copying, dropping and renaming must succeed together: a stop between the drop and the rename
  // would leave no table under the expected name. The call at the end is what runs the
  // transaction.
  db.transaction(() =>
    db.exec(`
      CREATE TABLE tool_config_web_search_new (
        id INTEGER PRIMARY KEY CHECK (id = 1),
        api_key TEXT NOT NULL DEFAULT ''
      );
      INSERT OR IGNORE INTO tool_config_web_search_new (id, api_key)
        SELECT id, api_key FROM tool_config_web_search;
      DROP TABLE tool_config_web_search;
      ALTER TABLE tool_config_web_search_new RENAME TO tool_config_web_search;
    `),
  )()
  logger.info('✅ tool_config_web_search 迁移完成')
}

function replaceRetiredModel(db: Database): void {
  // Only the single row with exactly the retired id is touched, so any other chosen model stays,
  // and a second run changes nothing.
  const { changes } = db
    .prepare(`
      UPDATE model_config SET model_id = 'qwen3.6-35b-a3b', model_name = 'qwen3.6-35b-a3b'
      WHERE id = 1 AND model_id = 'qwen3.6-plus'
    `)
    .run()
  if (changes > 0) logger.info('✅ 模型迁移：qwen3.6-plus → qwen3.6-35b-a3b')
}
