import type { NoInput, Operation, Result } from './operation.ts'

export interface AgentApiInfo {
  /** False when the port was taken at the start. */
  running: boolean
  host: string
  port: number
  baseUrl: string
  readmeUrl: string
  demoUrl: string
  tokenFilePath: string
  /** Where the page says that the token lies. */
  tokenHint?: string
  /** Empty when its file can't be read. */
  token: string
  version: string
}

export interface AgentApiOperations {
  'agent-api:get-info': Operation<NoInput, Result<{ info: AgentApiInfo }>>
  'agent-api:fetch-readme': Operation<NoInput, Result<{ content: string }>>
  'agent-api:refresh-token': Operation<NoInput, Result<{ token: string }>>
}
