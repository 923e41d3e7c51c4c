/*
 * The store's tables are created and older ones upgraded, in an order that matters: first all
 * tables in one transaction, then the added columns, then the steps that rework stored data.
 * Creation must succeed, and its errors reach the caller. Whatever follows runs inside attempt,
 * where an error is only logged. Nothing here needs to know whether the file is new, because each
 * table is created only if it doesn't exist.
 */
import { createLogger } from '#shared/utils/logger.ts'
import type { Database } from './database.ts'
import { initModelConfigProfilesTable } from './model-config.ts'
import { migrateLegacyModelConfigs, refreshModelProfileTokenDefaults } from './model-config-upgrades.ts'
import { cleanupInvalidRecentFiles, initRecentFilesTable } from './recent-files.ts'
import { attempt, runMigrations } from './schema-upgrades.ts'
import { initTabConfigTable } from './tab-config.ts'

/**
 * Shares its tag with the logger of the upgrades, so the messages of one start appear under one
 * name.
 */
const logger = createLogger('SystemConfigStore')

/** The tables without a module of their own. Later columns come from the upgrades, in new files too. */
const TABLES = `
  CREATE TABLE IF NOT EXISTS environment_config (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL UNIQUE,
    is_installed INTEGER NOT NULL DEFAULT 0,
    version TEXT,
    path TEXT,
    last_checked INTEGER NOT NULL,
    error TEXT
  );
  CREATE TABLE IF NOT EXISTS workspace_settings (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS model_config (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    provider_type TEXT NOT NULL DEFAULT 'qwen',
    provider_id TEXT NOT NULL,
    provider_name TEXT NOT NULL,
    base_url TEXT NOT NULL,
    model_id TEXT NOT NULL,
    model_name TEXT NOT NULL,
    api_key TEXT NOT NULL,
    context_window INTEGER,
    last_fetched INTEGER
  );
  CREATE TABLE IF NOT EXISTS model_provider_routing (
    model_id TEXT PRIMARY KEY,
    provider_order TEXT NOT NULL,
    allow_fallbacks INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS tool_config_image_generation (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    model TEXT NOT NULL,
    api_url TEXT NOT NULL,
    api_key TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS tool_config_web_search (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    api_key TEXT NOT NULL DEFAULT ''
  );
  CREATE TABLE IF NOT EXISTS tool_config_media_analysis (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    model TEXT NOT NULL DEFAULT 'qwen3.5-35b-a3b'
  );
  CREATE TABLE IF NOT EXISTS tool_config_video_generation (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    provider TEXT NOT NULL DEFAULT 'korvane-seedance',
    model TEXT NOT NULL,
    api_url TEXT NOT NULL,
    api_key TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS name_config (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    agent_name TEXT NOT NULL DEFAULT 'Korvane',
    user_name TEXT NOT NULL DEFAULT 'user',
    user_name_customized INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS tool_disabled (
    tool_name TEXT PRIMARY KEY
  );
  CREATE TABLE IF NOT EXISTS connector_config (
    connector_id TEXT PRIMARY KEY,
    connector_name TEXT NOT NULL,
    enabled INTEGER NOT NULL DEFAULT 0,
    config_json TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS connector_pairing (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    connector_id TEXT NOT NULL,
    user_id TEXT NOT NULL,
    pairing_code TEXT NOT NULL UNIQUE,
    approved INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL,
    approved_at INTEGER,
    UNIQUE (connector_id, user_id)
  );
  CREATE INDEX IF NOT EXISTS idx_connector_pairing_code ON connector_pairing (pairing_code);
  CREATE INDEX IF NOT EXISTS idx_connector_pairing_user ON connector_pairing (connector_id, user_id);
  CREATE TABLE IF NOT EXISTS token_usage_daily (
    date TEXT NOT NULL,
    model_id TEXT NOT NULL,
    input_tokens INTEGER NOT NULL DEFAULT 0,
    output_tokens INTEGER NOT NULL DEFAULT 0,
    request_count INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (date, model_id)
  );
  CREATE TABLE IF NOT EXISTS image_usage_daily (
    date TEXT NOT NULL,
    provider TEXT NOT NULL,
    count INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (date, provider)
  );
  CREATE TABLE IF NOT EXISTS video_usage_daily (
    date TEXT NOT NULL,
    provider TEXT NOT NULL,
    seconds INTEGER NOT NULL DEFAULT 0,
    count INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (date, provider)
  );
`

/** Creates what is missing and upgrades what is older. A failing upgrade stops neither the others nor the start. */
export function initTables(db: Database): void {
  // If any statement or any of the three init functions throws, the transaction is rolled back and
  // no half of the tables remains. The error also ends this function, so no upgrade runs on an
  // incomplete store.
  db.transaction(() => {
    // An existing table is left exactly as it is, even when its columns differ from the text
    // above. That is why the upgrades have to follow.
    db.exec(TABLES)
    initModelConfigProfilesTable(db)
    initTabConfigTable(db)
    initRecentFilesTable(db)
  })()
  // Needed for new files as well: `api_type` and `max_tokens` of model_config, `provider` of the
  // image table and three columns of connector_pairing are created only here. It comes after the
  // transaction because the tables it alters must exist.
  runMigrations(db)
  // Comes after the column upgrades, so the old model configuration is read from a table that
  // already has the added columns.
  attempt('多模型配置迁移失败（忽略）:', () => migrateLegacyModelConfigs(db))
  // Has an attempt of its own, so it runs even when the step before it failed.
  attempt('模型 token 默认值刷新失败（忽略）:', () => refreshModelProfileTokenDefaults(db))
  attempt('清理最近文件表失败（忽略）:', () => {
    // Relies on the recent files table created above. Only rows whose path has an impossible form
    // go; a file that is merely absent from the disk keeps its row until its tab's list is read.
    const count = cleanupInvalidRecentFiles(db)
    // Silent when nothing was deleted, which keeps an ordinary start out of the log.
    if (count > 0) logger.info(`🧹 清理了 ${count} 条不合法的最近文件记录`)
  })
  // Says that the tables exist, not that each upgrade succeeded: a failed one has left its own
  // warning before this line.
  logger.info('✅ 数据库表初始化完成')
}
