/*
 * Sends one AI request over HTTP and repeats it until a text arrives, the failure is lasting or
 * the retries run out. Two loops are nested: the outer one waits and tries again after a failure,
 * the inner one resends at once without a parameter that a 400 answer names. Bad statuses, empty
 * answers and network errors all become thrown errors, so that a single catch decides between
 * waiting and giving up. The stop signal goes to the socket and is also checked before and after
 * an attempt.
 */
import http from 'node:http'
import https from 'node:https'
import { text as readText } from 'node:stream/consumers'
import { getErrorMessage, getSafeErrorMessage } from '#shared/utils/errors.ts'
import { extractJsonField, replaceHalfCharacters } from '#shared/utils/json.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { maskSecret } from '#shared/utils/redact-secrets.ts'
import { sleep } from '#shared/utils/waiting.ts'
import type { ModelApiType } from '#types/config.ts'
import { type AiAnswer, describeEmptyAiResponse, readAnswerText, readErrorCodes } from './ai-client-answer.ts'
import { explainFailure, ServiceFailure, TIMEOUT_MESSAGE } from './ai-client-failure.ts'
import {
  type AiHttpRequest,
  type AiRequest,
  buildAiRequest,
  countCharacters,
  findRefusedParameter,
} from './ai-client-request.ts'

const logger = createLogger('AI Client')

/**
 * Counts the repeats after the first attempt, so there are at most eleven attempts. Resends
 * without a refused parameter are not counted.
 */
const MAX_RETRIES = 10
const MAX_RETRY_DELAY = 15_000

/**
 * These end the call at once. Other statuses outside 200 to 299, such as 500, are retried.
 */
const LASTING_STATUSES: readonly number[] = [400, 401, 403, 404]
/** Known to pass; the log needs no more of them than the number. */
const PASSING_STATUSES: readonly number[] = [408, 424, 429, 502, 503, 504, 522, 524]

/** Repeats the request while another attempt may help. Fails with a text for the user. */
export async function sendUntilAnswered(
  request: AiRequest,
  stop: AbortSignal,
): Promise<{ answer: AiAnswer; text: string }> {
  const { apiType, modelId } = request
  const httpRequest = buildAiRequest(request)
  logger.info(`📡 使用 ${apiType} 格式, model=${modelId}`)
  const start = Date.now()

  for (let retries = 0; ; retries++) {
    throwIfStopped(stop)
    try {
      const { status, body } = await sendSupportedParameters(httpRequest, apiType, stop)
      if (status < 200 || status > 299) {
        // The status goes first because the catch block looks for codes[0] among the passing
        // statuses.
        const codes = [status, ...readErrorCodes(extractJsonField(body, 'error', undefined))]
        throw new ServiceFailure(`${status} ${body}`, codes, LASTING_STATUSES.includes(status))
      }
      // A body that is no JSON throws here and is retried like a network error; a body of null
      // becomes an empty answer.
      const answer: AiAnswer = JSON.parse(body) ?? {}
      logger.info(`✅ 响应耗时: ${Date.now() - start}ms`)
      const text = readAnswerText(answer, apiType)
      if (text.trim()) return { answer, text }
      throw explainEmptyAnswer(answer, request, httpRequest.url)
    } catch (error) {
      // An aborted request rejects with an error of its own. Checking first replaces that with the
      // right text and keeps it from being retried.
      throwIfStopped(stop)
      const reason = getSafeErrorMessage(maskSecret(getErrorMessage(error), request.apiKey))
      // Errors of other kinds, such as a broken connection, carry no codes and count as passing.
      const { codes, isLasting } = error instanceof ServiceFailure ? error : { codes: [], isLasting: false }
      if (isLasting || retries === MAX_RETRIES) {
        const retryNote = isLasting ? '' : ` (已重试 ${MAX_RETRIES} 次)`
        logger.error(`❌ AI API 调用失败${retryNote}: ${reason}`)
        throw new Error(explainFailure(codes, reason) ?? `AI API 调用失败${retryNote}: ${reason}`)
      }

      // Retry 0 waits 1000 ms and retry 6 waits 11391 ms; retry 7 would wait 17086 ms and is cut
      // to 15000.
      const delay = Math.min(1000 * 1.5 ** retries, MAX_RETRY_DELAY)
      const status = PASSING_STATUSES.find((passing) => passing === codes[0])
      const failure = status ? `请求失败 (HTTP ${status})` : `请求异常 (${reason.slice(0, 80)})`
      logger.warn(`⚠️ 第 ${retries + 1} 次${failure}，${(delay / 1000).toFixed(1)}s 后重试...`)
      // A stop during the wait counts when the wait is over.
      await sleep(delay)
    }
  }
}

interface HttpAnswer {
  status: number
  body: string
}

/** Not every model takes every parameter, whatever the catalogue says: one that a refusal names is left out. */
async function sendSupportedParameters(
  { url, headers, body }: AiHttpRequest,
  apiType: ModelApiType,
  stop: AbortSignal,
): Promise<HttpAnswer> {
  const refused: string[] = []
  // This ends because a name left out is gone from the JSON that findRefusedParameter searches, so
  // each round must find another one.
  for (;;) {
    const json = replaceHalfCharacters(
      JSON.stringify(body, (name, value) => (refused.includes(name) ? undefined : value)),
    )
    const answer = await post(url, headers, json, stop)
    const parameter = answer.status === 400 && findRefusedParameter(json, answer.body, apiType)
    if (!parameter) return answer
    logger.warn(`⚠️ 模型不支持参数 ${parameter}，去掉后重新请求`)
    refused.push(parameter)
  }
}

/** `fetch` gives up when an answer hasn't begun after five minutes, and whole answers begin when they are complete. */
function post(
  url: string,
  headers: Record<string, string>,
  json: string,
  signal: AbortSignal,
): Promise<HttpAnswer> {
  return new Promise((resolve, reject) => {
    const { request } = new URL(url).protocol === 'https:' ? https : http
    request(url, { method: 'POST', headers, signal }, (response) => {
      // The second handler covers a connection that breaks after the headers, while the body is
      // being read.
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
  // The key is masked before the diagnosis, since the summary ends up in the error text and the
  // JSON in the log.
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
  return new ServiceFailure(message, readErrorCodes(answer.error), fatal)
}
