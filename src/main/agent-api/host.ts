import type { Request } from 'express'
import type { GatewayService } from '#main/gateway-service/gateway-service.ts'
import type { SystemDirectToolExecutor } from '#main/tools/direct-tool-executor.ts'
import type { AgentApiRequestStreamManager } from './messages/request-stream.ts'

/** What the Agent API needs of the program that serves it. */
export interface AgentApiHost {
  service: GatewayService
  streams: AgentApiRequestStreamManager
  tools: SystemDirectToolExecutor
  /** How callers reach the service, without a slash at the end. */
  getBaseUrl(request: Request): string
  /** For the log. */
  getClientIp?(request: Request): string
  /** With their colons. Any scheme will do when absent. */
  allowedCallbackSchemes?: readonly string[]
  /** What the reference text says of this installation. */
  readme: {
    environment: string
    connectionNotes: string[]
    tokenInstructions: string[]
    callbackProtocols: string
  }
}
