import type { Database } from '#main/database/database.ts'
import { createLogger, type Logger } from '#shared/utils/logger.ts'
import type { ToolConfigProfile, ToolConfigProfileDraft } from '#types/config.ts'
import { changeProfiles, chooseProfile, findDefaultPosition, replaceProfileRows } from './profile-list.ts'

export const MAX_TOOL_PROFILES = 10

export type ToolEndpoint = Pick<ToolConfigProfile, 'provider' | 'model' | 'apiUrl'>

/** What sets image profiles and video profiles apart. */
export interface ToolProfileKind {
  tableName: string
  /** The column of a tab's row that names the profile it uses. */
  selectionColumn: string
  defaultProvider: string
  idPrefix: string
  logTag: string
  /** As it stands in names and messages: "生图" or "视频". */
  label: string
  normalize(endpoint: ToolEndpoint): ToolEndpoint
  /** Repairs the rows of older versions and answers whether it changed any. */
  repairRows?(db: Database, rows: readonly ToolProfileRow[]): boolean
}

export interface ToolProfileRow {
  id: string
  name: string
  provider: string
  model: string
  api_url: string
  api_key: string
  is_default: number
  sort_order: number
  created_at: number
  updated_at: number
}

/** The profiles of one kind, kept in memory from the first read until the next save. */
export class ToolProfileList {
  readonly #kind: ToolProfileKind
  readonly #logger: Logger
  #lists = new WeakMap<Database, ToolConfigProfile[]>()

  constructor(kind: ToolProfileKind) {
    this.#kind = kind
    this.#logger = createLogger(kind.logTag)
  }

  clearCache(): void {
    this.#lists = new WeakMap()
  }

  /**
   * Empty when the read fails. `makeFirst` may begin a list that is still empty with the configuration of an
   * older version.
   */
  getAll(db: Database, makeFirst?: () => ToolConfigProfileDraft | null): ToolConfigProfile[] {
    try {
      let profiles = this.#lists.get(db) ?? this.read(db)
      const first = profiles.length === 0 && makeFirst?.()
      if (first) {
        profiles = this.change(db, () => {
          // The remembered list may be older than another process's.
          if (this.read(db).length === 0) this.write(db, [first])
          return this.read(db)
        })
      }
      this.#lists.set(db, profiles)
      return profiles.map((profile) => ({ ...profile }))
    } catch (error) {
      this.#logger.error(`获取${this.#kind.label}工具配置列表失败:`, error)
      return []
    }
  }

  /**
   * The stored profiles. Whoever saves a list built on them reads them here: an empty list in place of a
   * failure would delete every profile.
   */
  read(db: Database): ToolConfigProfile[] {
    let rows = this.#readRows(db)
    if (this.#kind.repairRows?.(db, rows)) rows = this.#readRows(db)
    return rows.map((row) => {
      const endpoint = this.#kind.normalize({
        provider: row.provider || this.#kind.defaultProvider,
        model: row.model,
        apiUrl: row.api_url,
      })
      return {
        ...endpoint,
        id: row.id,
        name: row.name || endpoint.model,
        apiKey: row.api_key,
        isDefault: row.is_default === 1,
        sortOrder: row.sort_order,
        createdAt: row.created_at,
        updatedAt: row.updated_at,
      }
    })
  }

  #readRows(db: Database): ToolProfileRow[] {
    return db
      .prepare<ToolProfileRow>(
        `SELECT * FROM ${this.#kind.tableName} ORDER BY sort_order ASC, updated_at DESC`,
      )
      .all()
  }

  /** Runs a change of the list, which takes effect whole or not at all. */
  change<Result>(db: Database, change: () => Result): Result {
    const result = changeProfiles(db, change)
    this.clearCache()
    return result
  }

  /** Replaces the whole list. */
  save(db: Database, drafts: readonly ToolConfigProfileDraft[]): void {
    this.change(db, () => this.write(db, drafts))
  }

  /** As above, as a part of a change. */
  write(db: Database, drafts: readonly ToolConfigProfileDraft[]): void {
    const { tableName, idPrefix, label } = this.#kind
    if (!Array.isArray(drafts) || drafts.length === 0) throw new Error(`至少需要保留一个${label}工具配置。`)

    const defaultPosition = findDefaultPosition(drafts)
    const rows = drafts.slice(0, MAX_TOOL_PROFILES).map((draft: ToolConfigProfileDraft, position) => {
      const now = Date.now()
      const { provider, model, apiUrl } = this.#kind.normalize({ ...draft, provider: draft.provider ?? '' })
      return {
        id: draft.id || `${idPrefix}${now}-${position}`,
        name: draft.name?.trim() || model || `${label}配置 ${position + 1}`,
        provider,
        model,
        api_url: apiUrl,
        api_key: draft.apiKey,
        is_default: position === defaultPosition ? 1 : 0,
        sort_order: position,
        created_at: draft.createdAt || now,
        updated_at: now,
      }
    })
    replaceProfileRows(db, tableName, rows)
  }

  /** The profile that the tab chose, else the default one. */
  getForTab(db: Database, tabId: string): ToolConfigProfile | null {
    return chooseProfile(this.getAll(db), this.#getSelection(db, tabId))
  }

  #getSelection(db: Database, tabId: string): string | null {
    try {
      const row = db
        .prepare<{ id: string | null }>(
          `SELECT ${this.#kind.selectionColumn} AS id FROM agent_tabs WHERE id = ?`,
        )
        .get(tabId)
      return row?.id ?? null
    } catch {
      return null
    }
  }

  /** Null selects the default profile. A failure is logged and not passed on. */
  selectForTab(db: Database, tabId: string, profileId?: string | null): void {
    const { selectionColumn, label } = this.#kind
    try {
      db.prepare(`UPDATE agent_tabs SET ${selectionColumn} = ? WHERE id = ?`).run(profileId, tabId)
    } catch (error) {
      this.#logger.error(`更新 Tab ${label}工具配置 ID 失败:`, error)
    }
  }
}
