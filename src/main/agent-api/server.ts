import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createSlot } from '#main/base/slot.ts'
import type { Gateway } from '#main/gateway/gateway.ts'
import { APP_VERSION } from '#shared/constants/app-info.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { AgentApiInfo } from '#types/operations/agent-api.ts'
import { AgentApiRequestStreamManager } from './messages/request-stream.ts'
import { getTokenFile, initializeAgentApiTokenFile, readCurrentToken } from './token.ts'

const logger = createLogger('AgentAPI')

const AGENT_API_PORT = 16099
/** Programs on this machine only. */
const LISTEN_ADDRESS = '127.0.0.1'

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
  let app: Promise<RequestListener> | undefined
  const server = createServer(async (request, response) => {
    // Loading the routes would slow down every start, also of those who never call them.
    app ??= import('./desktop-app.ts').then(({ createDesktopApp }) =>
      createDesktopApp(gateway, streams, getBaseUrl()),
    )
    const answer = await app
    answer(request, response)
  })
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
