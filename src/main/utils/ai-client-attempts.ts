import http from 'node:http'
import https from 'node:https'
import { text as readText } from 'node:stream/consumers'
import { KORVANE_WEBSITE_ORIGIN } from '#shared/config/endpoints.ts'
import { getErrorMessage, getSafeErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { maskSecret } from '#shared/utils/redact-secrets.ts'
import { sleep } from '#shared/utils/waiting.ts'
import { type AiAnswer, describeEmptyAiResponse, readAnswerText } from './ai-client-answer.ts'
import { type AiRequest, buildAiRequest, countCharacters } from './ai-client-request.ts'

const logger = createLogger('AI Client')

const TIMEOUT_MESSAGE = 'API 请求超时，请检查网络连接'
const MAX_RETRIES = 10
const MAX_RETRY_DELAY = 15_000

/** The same request would meet it again. */
class LastingFailure extends Error {}

const LASTING_STATUSES: readonly number[] = [400, 401, 403, 404]
/** Known to pass; the log needs no more of them than the number. */
const PASSING_STATUS = /^(?:408|424|429|502|503|504|522|524)(?= )/

/** Repeats the request while another attempt may help. Fails with a text for the user. */
export async function sendUntilAnswered(
  request: AiRequest,
  stop: AbortSignal,
): Promise<{ answer: AiAnswer; text: string }> {
  const { apiType, modelId } = request
  const { url, headers, body } = buildAiRequest(request)
  // Texts that were cut to a length may end in half a character, which services refuse.
  const json = JSON.stringify(body, (_name, value) =>
    typeof value === 'string' ? value.toWellFormed() : value,
  )
  logger.info(`📡 使用 ${apiType} 格式, model=${modelId}`)
  const start = Date.now()

  for (let retries = 0; ; retries++) {
    throwIfStopped(stop)
    try {
      const response = await post(url, headers, json, stop)
      if (response.status < 200 || response.status > 299) {
        const message = `${response.status} ${response.body}`
        throw LASTING_STATUSES.includes(response.status) ? new LastingFailure(message) : new Error(message)
      }
      const answer: AiAnswer = JSON.parse(response.body) ?? {}
      logger.info(`✅ 响应耗时: ${Date.now() - start}ms`)
      const text = readAnswerText(answer, apiType)
      if (text.trim()) return { answer, text }
      throw explainEmptyAnswer(answer, request, url)
    } catch (error) {
      throwIfStopped(stop)
      const reason = getSafeErrorMessage(maskSecret(getErrorMessage(error), request.apiKey))
      if (error instanceof LastingFailure) throw createFailure(reason, '')
      if (retries === MAX_RETRIES) throw createFailure(reason, ` (已重试 ${MAX_RETRIES} 次)`)

      const delay = Math.min(1000 * 1.5 ** retries, MAX_RETRY_DELAY)
      const status = PASSING_STATUS.exec(reason)?.[0]
      const failure = status ? `请求失败 (HTTP ${status})` : `请求异常 (${reason.slice(0, 80)})`
      logger.warn(`⚠️ 第 ${retries + 1} 次${failure}，${(delay / 1000).toFixed(1)}s 后重试...`)
      // A stop during the wait counts when the wait is over.
      await sleep(delay)
    }
  }
}

/** `fetch` gives up when an answer hasn't begun after five minutes, and whole answers begin when they are complete. */
function post(
  url: string,
  headers: Record<string, string>,
  json: string,
  signal: AbortSignal,
): Promise<{ status: number; body: string }> {
  return new Promise((resolve, reject) => {
    const { request } = new URL(url).protocol === 'https:' ? https : http
    request(url, { method: 'POST', headers, signal }, (response) => {
      readText(response).then((body) => resolve({ status: response.statusCode ?? 0, body }), reject)
    })
      .on('error', reject)
      .end(json)
  })
}

/** The reason tells a time-out from a cancellation. */
export function throwIfStopped(stop: AbortSignal): void {
  if (!stop.aborted) return
  if (stop.reason?.name === 'TimeoutError') throw new Error(TIMEOUT_MESSAGE)
  throw new DOMException('AI 调用被取消', 'AbortError')
}

function explainEmptyAnswer(answer: AiAnswer, request: AiRequest, url: string): Error {
  const { apiType, apiKey, modelId, maxTokens, messages } = request
  const json = JSON.stringify(answer, (_name, value) =>
    typeof value === 'string' ? maskSecret(value, apiKey) : value,
  )
  const { summary, fatal } = describeEmptyAiResponse(JSON.parse(json), apiType)
  const circumstances = [
    `apiType=${apiType}`,
    `model=${modelId}`,
    `host=${URL.parse(url)?.host || 'unknown'}`,
    `maxTokens=${maxTokens || '默认'}`,
    `消息数=${messages.length}`,
    `输入字符=${countCharacters(messages)}`,
    `诊断=${summary}`,
  ]
  logger.warn(`⚠️ 空响应诊断: ${circumstances.join(', ')}`)
  logger.warn(`⚠️ 空响应原始返回(截断): ${getSafeErrorMessage(json).slice(0, 800)}`)
  const message = `AI 返回空响应（${summary}）`
  return fatal ? new LastingFailure(message) : new Error(message)
}

function createFailure(reason: string, retryNote: string): Error {
  logger.error(`❌ AI API 调用失败${retryNote}: ${reason}`)
  return new Error(explainFailure(reason, retryNote))
}

function explainFailure(reason: string, retryNote: string): string {
  // Whole numbers only: a port or an id may hold the same digits.
  if (/\b401\b|Unauthorized/.test(reason)) return 'API Key 无效，请在系统设置中检查配置'
  if (/\b404\b|Not Found/.test(reason)) return '模型不存在，请在系统设置中检查模型 ID'
  if (reason.includes('timeout')) return TIMEOUT_MESSAGE
  if (/\b403\b|额度不足|quota/.test(reason)) {
    return `API Key 额度不足，请访问 ${KORVANE_WEBSITE_ORIGIN} 查看详情`
  }
  return `AI API 调用失败${retryNote}: ${reason}`
}
