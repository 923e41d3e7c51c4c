/*
 * Each model id can have one stored row that gives the order of its upstream providers and whether
 * fallbacks are allowed. Built-in routings are kept apart and are never mixed into what the stored
 * reads answer, so a caller that wants them must ask for them. Failing reads are logged and look
 * like nothing stored, whereas failing writes and deletions throw. The flag is a boolean outside
 * and 1 or 0 in the table.
 */
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelProviderRouting } from '#types/config.ts'
import type { Database } from './database.ts'
import { replaceRow } from './replace-row.ts'

export interface ModelProviderRoutingEntry extends ModelProviderRouting {
  modelId: string
}

const logger = createLogger('SystemConfigStore')

/** The upstream providers of the hosted gateway's models, in force where no routing is stored. */
export const DEFAULT_ROUTINGS: readonly Readonly<ModelProviderRoutingEntry>[] = [
  { modelId: 'deepseek-flash', providerOrder: 'deepseek,novita,atlas-cloud', allowFallbacks: false },
  { modelId: 'deepseek-v4-pro', providerOrder: 'deepseek,novita,atlas-cloud', allowFallbacks: false },
  { modelId: 'minimax-m2.7', providerOrder: 'minimax,minimax/highspeed', allowFallbacks: false },
  { modelId: 'kimi-k2.5', providerOrder: 'deepinfra,modelrun', allowFallbacks: false },
  { modelId: 'glm-4.7', providerOrder: 'deepinfra,atlas-cloud,siliconflow', allowFallbacks: false },
  { modelId: 'glm-5.1', providerOrder: 'deepinfra,friendli,siliconflow,z-ai', allowFallbacks: false },
  { modelId: 'qwen3-coder-next', providerOrder: 'parasail,ionstream', allowFallbacks: false },
  { modelId: 'qwen3.6-35b-a3b', providerOrder: 'parasail', allowFallbacks: false },
]

/**
 * The id must match exactly: 'glm-5.1' finds its entry, 'glm-5' finds none.
 */
export function getDefaultModelProviderRouting(modelId: string): ModelProviderRouting | null {
  const entry = DEFAULT_ROUTINGS.find((routing) => routing.modelId === modelId)
  // A new object without the model id, so that callers never hold an entry of the shared table.
  return entry ? { providerOrder: entry.providerOrder, allowFallbacks: entry.allowFallbacks } : null
}

interface RoutingRow {
  model_id: string
  provider_order: string
  allow_fallbacks: number
}

/** Null when none is stored and when the read fails. */
export function getModelProviderRouting(db: Database, modelId: string): ModelProviderRouting | null {
  try {
    const row = db.prepare<RoutingRow>('SELECT * FROM model_provider_routing WHERE model_id = ?').get(modelId)
    // Only 1 counts as true; any other number reads as false.
    return row ? { providerOrder: row.provider_order, allowFallbacks: row.allow_fallbacks === 1 } : null
  } catch (error) {
    logger.warn('获取模型路由失败:', error)
    // Callers can't tell this from a model without a routing; only the log shows the difference.
    return null
  }
}

export function saveModelProviderRouting(
  db: Database,
  modelId: string,
  providerOrder: string,
  allowFallbacks: boolean,
): void {
  // A second save for the same model replaces the first, since the model id is the primary key.
  // All three columns are named, so none falls back to its default.
  replaceRow(db, 'model_provider_routing', {
    model_id: modelId,
    provider_order: providerOrder,
    allow_fallbacks: allowFallbacks ? 1 : 0,
  })
}

export function deleteModelProviderRouting(db: Database, modelId: string): void {
  // A model without a row is no error: the statement then deletes nothing.
  db.prepare('DELETE FROM model_provider_routing WHERE model_id = ?').run(modelId)
}

/** Empty when the read fails. */
export function getAllModelProviderRoutings(db: Database): ModelProviderRoutingEntry[] {
  try {
    // No order is asked for, so callers must not rely on one.
    return db
      .prepare<RoutingRow>('SELECT * FROM model_provider_routing')
      .all()
      .map((row) => ({
        modelId: row.model_id,
        providerOrder: row.provider_order,
        allowFallbacks: row.allow_fallbacks === 1,
      }))
  } catch (error) {
    logger.warn('获取模型路由失败:', error)
    return []
  }
}
