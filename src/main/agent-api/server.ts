import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import express, { type ErrorRequestHandler, type RequestHandler } from 'express'
import { createSlot } from '#main/base/slot.ts'
import type { Gateway } from '#main/gateway/gateway.ts'
import { GatewayService } from '#main/gateway-service/gateway-service.ts'
import { createSystemDirectToolExecutor } from '#main/tools/direct-tool-executor.ts'
import { APP_VERSION } from '#shared/constants/app-info.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { AgentApiInfo } from '#types/operations/agent-api.ts'
import { AgentApiRequestStreamManager } from './messages/request-stream.ts'
import { identifyRequests, requireToken } from './respond.ts'
import { createAgentApiRouter } from './router.ts'
import { getTokenFile, initializeAgentApiTokenFile, readCurrentToken } from './token.ts'

const logger = createLogger('AgentAPI')

const AGENT_API_PORT = 16099
/** Programs on this machine only. */
const LISTEN_ADDRESS = '127.0.0.1'
const BODY_LIMIT = 10 * 1024 * 1024

interface AgentApiServer {
  server: Server
  streams: AgentApiRequestStreamManager
}

const running = createSlot<AgentApiServer>('Agent API server', ({ server, streams }) => {
  streams.closeAll()
  server.close()
  logger.info('🛑 Agent API Server 已停止')
})

/** Does nothing when it was started before. A port that is taken is tried only once. */
export function startAgentApiServer(gateway: Gateway): void {
  if (running.get()) return
  initializeAgentApiTokenFile()
  const streams = new AgentApiRequestStreamManager({
    emitter: gateway,
    logPrefix: 'AgentAPI:Stream:Desktop',
  })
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
      events: gateway,
      streams,
      tools: createSystemDirectToolExecutor(),
      getBaseUrl,
      readme: {
        environment: '桌面模式 · 仅本机',
        connectionNotes: [
          `监听地址：${LISTEN_ADDRESS}:${getPort()}（仅本机）`,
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

  const server = createServer(app)
  running.set({ server, streams })
  server.on('error', (error: NodeJS.ErrnoException) => {
    if (error.code === 'EADDRINUSE') logger.warn(`⚠️ 端口 ${getPort()} 已被占用，Agent API Server 未启动`)
    else logger.error('❌ 服务器错误:', getErrorMessage(error))
  })
  server.listen(getPort(), LISTEN_ADDRESS, () => {
    logger.info('✅ Agent API Server 已启动:', getBaseUrl())
    logger.info('🔑 token 文件:', getTokenFile())
  })
}

/** Ends open streams. Other requests may still be answered. */
export function stopAgentApiServer(): void {
  running.set(undefined)
}

export function getAgentApiInfo(): AgentApiInfo {
  const baseUrl = getBaseUrl()
  return {
    running: running.get()?.server.listening === true,
    host: LISTEN_ADDRESS,
    port: getPort(),
    baseUrl,
    readmeUrl: `${baseUrl}/v1/readme`,
    demoUrl: `${baseUrl}/v1/demo`,
    tokenFilePath: getTokenFile(),
    token: readCurrentToken(),
    version: APP_VERSION,
  }
}

function getBaseUrl(): string {
  return `http://${LISTEN_ADDRESS}:${getPort()}`
}

/** Another than the usual one lets several programs run side by side; with 0 the system picks one. */
function getPort(): number {
  const address = running.get()?.server.address() as AddressInfo | null | undefined
  return address?.port ?? Number(process.env.KORVANE_AGENT_API_PORT || AGENT_API_PORT)
}

/** Without it, the log would get the whole body, and the caller the stack. */
const answerUnreadable: ErrorRequestHandler = (error, _request, response, _next) => {
  const status = Number(error.status) || 500
  logger.info(`❌ ${status} ${error.type ?? getErrorMessage(error)}`)
  response.sendStatus(status)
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
