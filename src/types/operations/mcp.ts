/*
 * Types two MCP operations whose input is the open-ended `ManagerRequest`.
 */
import type { ManagerRequest } from './managers.ts'
import type { Operation } from './operation.ts'

export interface McpOperations {
  'mcp:manage': Operation<ManagerRequest>
  'mcp:store': Operation<ManagerRequest>
}
