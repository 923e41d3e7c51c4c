/*
 * Stores the settings of individual tools, each in a table whose single row has the id 1, and the
 * switched-off tools as one row per name. The settings are read through `readSettings`, which
 * answers null both for a missing row and for a failed query, so callers can't tell the two apart
 * except by the log. Writes, and the reads of the switched-off tools, let errors through to the
 * caller.
 */
import { createLogger } from '#shared/utils/logger.ts'
import type { MediaAnalysisToolConfig, ToolConfigProfile, WebSearchToolConfig } from '#types/config.ts'
import type { Database } from './database.ts'
import { replaceRow } from './replace-row.ts'

const logger = createLogger('SystemConfigStore')

/** The single image or video configuration of older versions. */
export type LegacyToolConfig = Pick<ToolConfigProfile, 'provider' | 'model' | 'apiUrl' | 'apiKey'>

export function getLegacyImageGenerationToolConfig(db: Database): LegacyToolConfig | null {
  // The aliases matter: the row is returned as it comes, so the selected names must be the field
  // names of `LegacyToolConfig`.
  return readSettings(
    db,
    'SELECT provider, model, api_url AS apiUrl, api_key AS apiKey FROM tool_config_image_generation WHERE id = 1',
    '获取旧版图片生成工具配置失败:',
  )
}

export function getLegacyVideoGenerationToolConfig(db: Database): LegacyToolConfig | null {
  return readSettings(
    db,
    'SELECT provider, model, api_url AS apiUrl, api_key AS apiKey FROM tool_config_video_generation WHERE id = 1',
    '获取旧版视频生成工具配置失败:',
  )
}

export function getWebSearchToolConfig(db: Database): WebSearchToolConfig | null {
  return readSettings(
    db,
    'SELECT api_key AS apiKey FROM tool_config_web_search WHERE id = 1',
    '获取 Web Search 工具配置失败:',
  )
}

export function saveWebSearchToolConfig(db: Database, config: WebSearchToolConfig): void {
  // The fixed id makes each save replace the one row that the reader looks up, so there is never a
  // second configuration to choose from.
  replaceRow(db, 'tool_config_web_search', { id: 1, api_key: config.apiKey })
  logger.info('✅ Web Search 工具配置已保存（Tavily）')
}

export function deleteWebSearchToolConfig(db: Database): void {
  // Empties the table; the next read finds no row and answers null.
  db.exec('DELETE FROM tool_config_web_search')
  logger.info('✅ Web Search 工具配置已删除')
}

export function getMediaAnalysisToolConfig(db: Database): MediaAnalysisToolConfig | null {
  return readSettings(
    db,
    'SELECT model FROM tool_config_media_analysis WHERE id = 1',
    '获取多媒体分析工具配置失败:',
  )
}

export function saveMediaAnalysisToolConfig(db: Database, config: MediaAnalysisToolConfig): void {
  replaceRow(db, 'tool_config_media_analysis', { id: 1, model: config.model })
  logger.info('✅ 多媒体分析工具配置已保存:', config.model)
}

export function deleteMediaAnalysisToolConfig(db: Database): void {
  db.exec('DELETE FROM tool_config_media_analysis')
  logger.info('✅ 多媒体分析工具配置已删除')
}

/**
 * `Settings` is only the caller's statement about the query and is not checked at run time.
 * Preparing the statement lies inside the `try` as well, so a missing table also gives null and a
 * log entry.
 */
function readSettings<Settings>(db: Database, sql: string, failure: string): Settings | null {
  try {
    return db.prepare<Settings>(sql).get() ?? null
  } catch (error) {
    logger.error(failure, error)
    return null
  }
}

/** The tools that the user switched off. */
export function getDisabledTools(db: Database): string[] {
  // A tool is off exactly when its name has a row here, so a tool that was never mentioned counts
  // as on.
  return db
    .prepare<{ tool_name: string }>('SELECT tool_name FROM tool_disabled')
    .all()
    .map((row) => row.tool_name)
}

export function setToolDisabled(db: Database, toolName: string, disabled: boolean): void {
  // Both forms can be repeated: `OR IGNORE` skips a name that the table already holds as unique,
  // and deleting a name without a row changes nothing.
  const sql = disabled
    ? 'INSERT OR IGNORE INTO tool_disabled (tool_name) VALUES (?)'
    : 'DELETE FROM tool_disabled WHERE tool_name = ?'
  db.prepare(sql).run(toolName)
}

/** All of them at once, so that a failure leaves no tool switched on that the user had switched off. */
export function saveDisabledTools(db: Database, toolNames: readonly string[]): void {
  // The given list replaces the old one and is not merged with it, so an empty list switches every
  // tool on again. The old names have to go first, or tools missing from the new list would stay
  // off.
  db.transaction(() => {
    db.prepare('DELETE FROM tool_disabled').run()
    for (const name of toolNames) setToolDisabled(db, name, true)
  })()
}
