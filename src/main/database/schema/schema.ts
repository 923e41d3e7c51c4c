/*
 * Defines the tables of the configuration database and brings an opened file up to that
 * definition. Tables and indexes are created first, then the columns of the file are compared with
 * those of the same script run in memory, and absent ones are added. After that the data upgrades
 * run in their listed order. Only whole tables, indexes and columns are handled by comparison: a
 * changed type, a changed constraint or a dropped column needs a step of its own in UPGRADES.
 */
import { Database } from '#main/database/database.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { migrateLegacyModelConfigs, refreshModelProfileTokenDefaults } from './model-config-upgrades.ts'
import {
  rebuildWebSearchTable,
  removeInvalidRecentFiles,
  renameCustomerServiceTabs,
  replaceRetiredModel,
} from './schema-upgrades.ts'

const logger = createLogger('SystemConfigStore')

/**
 * Every table of the configuration database. A column that is written here is added to the tables of older files,
 * so it may be null or needs a default.
 */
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
    last_fetched INTEGER,
    api_type TEXT NOT NULL DEFAULT 'openai-completions',
    max_tokens INTEGER
  );
  CREATE TABLE IF NOT EXISTS model_config_profiles (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    provider_type TEXT NOT NULL DEFAULT 'korvane',
    provider_id TEXT NOT NULL,
    provider_name TEXT NOT NULL,
    base_url TEXT NOT NULL,
    model_id TEXT NOT NULL,
    api_type TEXT NOT NULL DEFAULT 'openai-completions',
    api_key TEXT NOT NULL,
    context_window INTEGER,
    max_tokens INTEGER,
    last_fetched INTEGER,
    is_default INTEGER NOT NULL DEFAULT 0,
    sort_order INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_model_config_profiles_sort
    ON model_config_profiles (sort_order ASC, updated_at DESC);
  CREATE TABLE IF NOT EXISTS model_provider_routing (
    model_id TEXT PRIMARY KEY,
    provider_order TEXT NOT NULL,
    allow_fallbacks INTEGER NOT NULL DEFAULT 0
  );

  CREATE TABLE IF NOT EXISTS tool_config_image_generation (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    model TEXT NOT NULL,
    api_url TEXT NOT NULL,
    api_key TEXT NOT NULL,
    provider TEXT NOT NULL DEFAULT 'gemini'
  );
  CREATE TABLE IF NOT EXISTS image_tool_config_profiles (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    provider TEXT NOT NULL DEFAULT 'korvane',
    model TEXT NOT NULL,
    api_url TEXT NOT NULL,
    api_key TEXT NOT NULL,
    is_default INTEGER NOT NULL DEFAULT 0,
    sort_order INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_image_tool_config_profiles_sort
    ON image_tool_config_profiles (sort_order ASC, updated_at DESC);
  CREATE TABLE IF NOT EXISTS tool_config_video_generation (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    provider TEXT NOT NULL DEFAULT 'korvane-seedance',
    model TEXT NOT NULL,
    api_url TEXT NOT NULL,
    api_key TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS video_tool_config_profiles (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    provider TEXT NOT NULL DEFAULT 'korvane-seedance',
    model TEXT NOT NULL,
    api_url TEXT NOT NULL,
    api_key TEXT NOT NULL,
    is_default INTEGER NOT NULL DEFAULT 0,
    sort_order INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_video_tool_config_profiles_sort
    ON video_tool_config_profiles (sort_order ASC, updated_at DESC);
  CREATE TABLE IF NOT EXISTS tool_config_web_search (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    api_key TEXT NOT NULL DEFAULT ''
  );
  CREATE TABLE IF NOT EXISTS tool_config_media_analysis (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    model TEXT NOT NULL DEFAULT 'qwen3.5-35b-a3b'
  );
  CREATE TABLE IF NOT EXISTS tool_disabled (
    tool_name TEXT PRIMARY KEY
  );

  CREATE TABLE IF NOT EXISTS name_config (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    agent_name TEXT NOT NULL DEFAULT 'Korvane',
    user_name TEXT NOT NULL DEFAULT 'user',
    user_name_customized INTEGER NOT NULL DEFAULT 0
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
    is_admin INTEGER NOT NULL DEFAULT 0,
    user_name TEXT,
    open_id TEXT,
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

  CREATE TABLE IF NOT EXISTS agent_tabs (
    id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    type TEXT NOT NULL CHECK (type IN ('manual', 'task', 'connector')),
    memory_file TEXT,
    agent_name TEXT,
    is_persistent INTEGER DEFAULT 1,
    created_at INTEGER NOT NULL,
    last_active_at INTEGER NOT NULL,
    task_id TEXT,
    connector_id TEXT,
    conversation_id TEXT,
    model_config TEXT,
    selected_model_config_id TEXT,
    selected_image_tool_config_id TEXT,
    selected_video_tool_config_id TEXT,
    full_access INTEGER DEFAULT 0,
    api_created INTEGER DEFAULT 0,
    pending_auto_title_default TEXT,
    work_prompt TEXT,
    skill_whitelist TEXT,
    workspace_dirs TEXT,
    reply_mode TEXT DEFAULT 'agent',
    image_tool_config TEXT,
    sort_order INTEGER DEFAULT 0,
    bound_folder TEXT,
    fast_mode INTEGER DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS recent_files (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    tab_id TEXT NOT NULL,
    file_path TEXT NOT NULL,
    file_name TEXT NOT NULL,
    action TEXT NOT NULL DEFAULT 'write',
    updated_at INTEGER NOT NULL,
    UNIQUE (tab_id, file_path)
  );
  CREATE INDEX IF NOT EXISTS idx_recent_files_tab_time ON recent_files (tab_id, updated_at DESC);
`

/** What older versions left in the rows, in this order. Each step finds nothing to do when it runs again. */
const UPGRADES: readonly [failure: string, upgrade: (db: Database) => void][] = [
  ['⚠️ tool_config_web_search 迁移检查失败:', rebuildWebSearchTable],
  ['⚠️ 客服 Tab 迁移失败:', renameCustomerServiceTabs],
  ['⚠️ 模型迁移失败:', replaceRetiredModel],
  ['多模型配置迁移失败（忽略）:', migrateLegacyModelConfigs],
  ['模型 token 默认值刷新失败（忽略）:', refreshModelProfileTokenDefaults],
  ['清理最近文件表失败（忽略）:', removeInvalidRecentFiles],
]

/** Creates what is missing and upgrades what is older. A failing upgrade stops neither the others nor the start. */
export function initTables(db: Database): void {
  // New tables and added columns belong to one transaction. An error from the script leaves
  // initTables as an exception, unlike a failing upgrade below, which is only logged.
  db.transaction(() => {
    // IF NOT EXISTS leaves an existing table as it is, even when its columns differ. An index in
    // TABLES may name only columns that older files already have, because the absent ones are
    // added after this call.
    db.exec(TABLES)
    // By now each table of the script exists, so an ALTER TABLE finds its target, and only tables
    // from older files can lack a column.
    addMissingColumns(db)
  })()
  // The upgrades use current columns, such as selected_model_config_id, so they have to follow the
  // transaction. Their order matters too: the retired model id is replaced before the single
  // configuration is copied into a profile, and the profiles exist before their limits are
  // refreshed once and the marker is set.
  for (const [failure, upgrade] of UPGRADES) {
    try {
      upgrade(db)
    } catch (error) {
      // Nothing is stored about the failure, so the step is simply called again when the tables
      // are next initialised.
      logger.warn(failure, error)
    }
  }
  logger.info('✅ 数据库表初始化完成')
}

/**
 * One column as SQLite describes it. notnull is 0 or 1, and dflt_value is the SQL text of the
 * default, so a text default still has its quotes and can go into a statement unchanged. It is
 * null when the column declares no default.
 */
interface Column {
  tableName: string
  name: string
  type: string
  notnull: number
  dflt_value: string | null
}

/**
 * Finds the difference between the file and TABLES and closes it column by column. Columns that
 * exist only in the file are not touched.
 */
function addMissingColumns(db: Database): void {
  // The table name is part of the key because names such as id and api_key occur in several
  // tables: agent_tabs.sort_order says nothing about model_config_profiles.sort_order.
  const existing = new Set(readColumns(db).map(({ tableName, name }) => `${tableName}.${name}`))
  // Running the script in an empty in-memory database lets SQLite read the definitions, so there
  // is no second list of columns to keep in step with TABLES.
  const model = new Database(':memory:').exec(TABLES)
  const missing = readColumns(model).filter(({ tableName, name }) => !existing.has(`${tableName}.${name}`))
  model.close()
  for (const { tableName, name, type, notnull, dflt_value } of missing) {
    logger.info(`🔄 迁移数据库：添加 ${name} 字段到 ${tableName} 表`)
    // For reply_mode this gives " DEFAULT 'agent'", for is_default " NOT NULL DEFAULT 0", and for
    // work_prompt an empty text. CHECK, UNIQUE and PRIMARY KEY are not carried over, so a column
    // that depends on one of them cannot be added faithfully this way.
    const constraint = (notnull ? ' NOT NULL' : '') + (dflt_value === null ? '' : ` DEFAULT ${dflt_value}`)
    // SQLite refuses a NOT NULL column without a default when the table has rows. Catching the
    // error for each column lets the others still be added and the surrounding transaction go on.
    try {
      // SQLite puts the new column last, so the column order of an upgraded table can differ from
      // TABLES. Statements should name their columns and not count on positions.
      db.exec(`ALTER TABLE ${tableName} ADD COLUMN ${name} ${type}${constraint}`)
    } catch (error) {
      logger.warn(`⚠️ ${tableName} 迁移检查失败:`, error)
    }
  }
}

function readColumns(db: Database): Column[] {
  return db
    .prepare<Column>(`
      SELECT tables.name AS tableName, columns.name, columns.type, columns."notnull", columns.dflt_value
      FROM sqlite_schema AS tables JOIN pragma_table_info(tables.name) AS columns
      WHERE tables.type = 'table'
    `)
    .all()
}
