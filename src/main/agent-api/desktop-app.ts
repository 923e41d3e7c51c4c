import express, { type ErrorRequestHandler, type Express, type RequestHandler } from 'express'
import type { Gateway } from '#main/gateway/gateway.ts'
import { GatewayService } from '#main/gateway-service/gateway-service.ts'
import { createSystemDirectToolExecutor } from '#main/tools/direct-tool-executor.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { AgentApiRequestStreamManager } from './messages/request-stream.ts'
import { identifyRequests, requireToken } from './respond.ts'
import { createAgentApiRouter } from './router.ts'
import { getTokenFile } from './token.ts'

const logger = createLogger('AgentAPI')

const BODY_LIMIT = 10 * 1024 * 1024

/** The Agent API as programs on this machine get it. */
export function createDesktopApp(
  gateway: Gateway,
  streams: AgentApiRequestStreamManager,
  baseUrl: string,
): Express {
  const app = express()
  app.disable('x-powered-by').disable('etag')
  app.use(refuseForeignPages, express.json({ limit: BODY_LIMIT }))
  app.get('/favicon.ico', (_request, response) => {
    response.status(204).end()
  })
  app.use(
    '/v1',
    createAgentApiRouter({
      service: new GatewayService(gateway),
      streams,
      tools: createSystemDirectToolExecutor(),
      getBaseUrl: () => baseUrl,
      readme: {
        environment: '桌面模式 · 仅本机',
        connectionNotes: [
          `监听地址：${new URL(baseUrl).host}（仅本机）`,
          'HTTP 与 SSE 由桌面应用的主进程提供服务',
        ],
        tokenInstructions: [
          `Token 文件：${getTokenFile()}`,
          '可通过 AGENT_API_TOKEN 环境变量固定；未设置时首次启动自动生成',
          '调用方需要本机文件读取权限',
        ],
        callbackProtocols: '任意合法 URL 协议（桌面本机场景）',
      },
    }),
  )
  // Without the token nobody learns what there isn't.
  app.use(identifyRequests(), requireToken)
  app.use(answerUnreadable)
  return app
}

/**
 * Any page that the user opens can send requests to this machine, also under a name of its own that leads here. Only
 * the service's own page may.
 */
const refuseForeignPages: RequestHandler = (request, response, next) => {
  const { host = '', origin } = request.headers
  const isLocal = /^(?:127\.0\.0\.1|localhost)(?::\d+)?$/i.test(host)
  if (isLocal && (origin === undefined || origin === `http://${host}`)) next()
  else response.status(403).json({ error: '页面来源不允许' })
}

/** Without it, the log would get the whole body, and the caller the stack. */
const answerUnreadable: ErrorRequestHandler = (error, _request, response, _next) => {
  const status = Number(error.status) || 500
  logger.info(`❌ ${status} ${error.type ?? getErrorMessage(error)}`)
  response.sendStatus(status)
}
