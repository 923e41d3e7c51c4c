/*
 * Counts the use of models per local day and offers two calculations for token numbers. Each
 * record function adds to the row of today's date and the model, creating it on first use, and the
 * get functions return the rows of a date range. `estimateUsageTokens` and `splitTokenUsageTotal`
 * do not touch the database; they turn a text or a bare total into numbers of the kind that
 * `recordTokenUsage` takes.
 */
import { formatTimestamp } from '#shared/utils/date-time.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { countWideCharacters } from '#shared/utils/wide-characters.ts'
import type { ImageUsageRecord, TokenUsageRecord, VideoUsageRecord } from '#types/config.ts'
import type { Database } from './database.ts'

const logger = createLogger('TokenUsage')

/** The local day, `YYYY-MM-DD`. */
function today(): string {
  return formatTimestamp(Date.now()).slice(0, 10)
}

/**
 * Adds to today's row of the key. Estimates are counted under the plain model id, counts that a provider
 * reported under the id followed by `:tokens`.
 */
export function recordTokenUsage(
  db: Database,
  modelId: string,
  inputTokens: number,
  outputTokens: number,
  requestCount = 1,
): void {
  // The sums are formed inside the database, so no earlier read is needed. `excluded` stands for
  // the row that could not be inserted: 10 stored and 5 new input tokens give 15. The conflict
  // clause relies on date and model id being unique together.
  const upsert = db.prepare(`
    INSERT INTO token_usage_daily (date, model_id, input_tokens, output_tokens, request_count)
    VALUES (?, ?, ?, ?, ?)
    ON CONFLICT (date, model_id) DO UPDATE SET
      input_tokens = input_tokens + excluded.input_tokens,
      output_tokens = output_tokens + excluded.output_tokens,
      request_count = request_count + excluded.request_count
  `)
  db.withoutFlush(() => upsert.run(today(), modelId, inputTokens, outputTokens, requestCount))
}

/** Both days count. The latest day comes first. */
export function getTokenUsage(db: Database, startDate: string, endDate: string): TokenUsageRecord[] {
  // Days are compared as text, which works because `YYYY-MM-DD` sorts in the order of time. Bounds
  // in another format would select the wrong rows without an error.
  return db
    .prepare<TokenUsageRecord>(`
      SELECT date, model_id AS modelId, input_tokens AS inputTokens, output_tokens AS outputTokens,
        request_count AS requestCount
      FROM token_usage_daily WHERE date >= ? AND date <= ? ORDER BY date DESC, model_id ASC
    `)
    .all(startDate, endDate)
}

export function resetTokenUsage(db: Database, modelId: string): void {
  // Deletes the rows of all days, for the estimates and for the reported counts. The ids are
  // compared whole, so resetting `glm-5` leaves `glm-5.1` alone.
  db.prepare('DELETE FROM token_usage_daily WHERE model_id IN (?, ?)').run(modelId, `${modelId}:tokens`)
  logger.info(`✅ 已重置模型 "${modelId}" 的用量数据`)
}

export function recordImageUsage(db: Database, model: string, count = 1): void {
  // The column `provider` receives the model, and the records return it under that name.
  db.prepare(`
    INSERT INTO image_usage_daily (date, provider, count) VALUES (?, ?, ?)
    ON CONFLICT (date, provider) DO UPDATE SET count = count + excluded.count
  `).run(today(), model, count)
}

export function getImageUsage(db: Database, startDate: string, endDate: string): ImageUsageRecord[] {
  return db
    .prepare<ImageUsageRecord>(`
      SELECT date, provider, count FROM image_usage_daily
      WHERE date >= ? AND date <= ? ORDER BY date DESC, provider ASC
    `)
    .all(startDate, endDate)
}

export function recordVideoUsage(db: Database, model: string, seconds = 5): void {
  // `seconds` grows by the given length, `count` by one for each call whatever the length, so one
  // call stands for one video.
  db.prepare(`
    INSERT INTO video_usage_daily (date, provider, seconds, count) VALUES (?, ?, ?, 1)
    ON CONFLICT (date, provider) DO UPDATE SET seconds = seconds + excluded.seconds, count = count + 1
  `).run(today(), model, seconds)
}

export function getVideoUsage(db: Database, startDate: string, endDate: string): VideoUsageRecord[] {
  return db
    .prepare<VideoUsageRecord>(`
      SELECT date, provider, seconds, count FROM video_usage_daily
      WHERE date >= ? AND date <= ? ORDER BY date DESC, provider ASC
    `)
    .all(startDate, endDate)
}

/** A cheap estimate of a text's size: a wide character counts 1, any other code unit a half. */
export function estimateUsageTokens(text: string | null | undefined): number {
  if (!text) return 0
  const wide = countWideCharacters(text)
  // Wide characters are taken out of the length before halving, so none is counted twice. Rounding
  // up gives even a single narrow letter, 0.5, a size of 1.
  return Math.ceil(wide + (text.length - wide) / 2)
}

/** Divides a total by two weights. The parts always add up to the rounded total. */
export function splitTokenUsageTotal(
  totalTokens: number,
  inputWeight: number,
  outputWeight: number,
): { input: number; output: number } {
  // Rounded before dividing, so both parts are whole numbers; a negative total counts as 0.
  const total = Math.max(0, Math.round(totalTokens))
  // Negative weights count as 0. Otherwise the input part could fall below 0 or exceed the total.
  const inputShare = Math.max(0, inputWeight)
  const weights = inputShare + Math.max(0, outputWeight)
  // Without any weight there is nothing to divide by, and the whole total goes to the input.
  const input = weights === 0 ? total : Math.round((total * inputShare) / weights)
  // The output is what remains and is not rounded on its own: 5 with equal weights gives 3 and 2,
  // where rounding both halves would give 3 and 3.
  return { input, output: total - input }
}
