import type { Request } from 'express'
import type { AgentApiHost } from './host.ts'
import { getClientIp } from './request-log.ts'

/** For a web service that others reach over the network, perhaps through a proxy. */
export const serverAgentApiOptions: Pick<
  AgentApiHost,
  'getBaseUrl' | 'getClientIp' | 'allowedCallbackSchemes' | 'readme'
> = {
  getBaseUrl: inferBaseUrl,
  getClientIp,
  allowedCallbackSchemes: ['http:', 'https:'],
  readme: {
    environment: 'Docker / Web Server',
    connectionNotes: [
      '支持经反向代理访问，也支持外部直接访问',
      '示例 URL 根据 X-Forwarded-Proto / Host / Prefix 自动调整',
    ],
    tokenInstructions: [
      '部署管理员：可设置 AGENT_API_TOKEN 环境变量，容器每次启动时同步到 token 文件',
      '本机管理员：在 Korvane 容器内执行 cat ~/.korvane/agent-api.token',
      '外部调用方：联系部署管理员获取 Token',
    ],
    callbackProtocols: 'http / https',
  },
}

/** The address under which this caller reached the service. */
function inferBaseUrl(request: Request): string {
  const scheme = request.get('X-Forwarded-Proto') || request.protocol
  const host = request.get('X-Forwarded-Host') || request.get('Host') || 'localhost'
  const prefix = (request.get('X-Forwarded-Prefix') ?? '').replace(/\/+$/, '')
  return `${scheme}://${host}${prefix}`
}
