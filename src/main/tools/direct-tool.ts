/*
 * Runs a single tool from a list as a self-contained call. The arguments go through the tool's own
 * preparation, then have to be a record, then have to fit its schema; after that the tool gets
 * them with a fresh call id. Everything refused on the way is a DirectToolError whose code tells
 * an unavailable tool from bad arguments. Errors thrown while the tool runs keep their own type.
 */
import { compile, type Validator } from '@earendil-works/pi-schema'
import { formats } from '@earendil-works/pi-schema/formats'
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { generateId } from '#shared/utils/identifiers.ts'
import { isRecord } from '#shared/utils/json.ts'

export class DirectToolError extends Error {
  override readonly name = 'DirectToolError'
  /**
   * Lets callers tell the two cases apart without reading the translated message.
   */
  readonly code: 'TOOL_UNAVAILABLE' | 'TOOL_ARGUMENTS_INVALID'

  constructor(code: DirectToolError['code'], message: string) {
    super(message)
    this.code = code
  }
}

/** What other programs learn of a tool. */
export type ToolSummary = Pick<AgentTool, 'name' | 'label' | 'description' | 'parameters'>

export function summarizeTools(tools: readonly AgentTool[]): ToolSummary[] {
  // Picks the fields one by one, so functions such as execute never get into what is handed out.
  return tools.map(({ name, label, description, parameters }) => ({ name, label, description, parameters }))
}

/** Runs one tool by name, outside any agent turn. Failures of the tool itself pass through. */
export async function executeDirectTool(
  tools: readonly AgentTool[],
  toolName: string,
  args: unknown,
  signal?: AbortSignal,
): Promise<{ toolCallId: string; result: ToolResult }> {
  const tool = tools.find(({ name }) => name === toolName)
  if (!tool) throw new DirectToolError('TOOL_UNAVAILABLE', `工具当前不可用: ${toolName}`)

  const params = prepareArguments(tool, args)
  validateArguments(tool, params)
  // Made only once the arguments are accepted, so a refused call has no id. For the tool "add" it
  // begins with "external-add-".
  const toolCallId = generateId(`external-${toolName}`)
  return { toolCallId, result: await tool.execute(toolCallId, params, signal) }
}

function prepareArguments(tool: AgentTool, args: unknown): Record<string, unknown> {
  let prepared = args
  try {
    // Runs before validation because a tool may accept other forms here and bring them into the
    // shape of its schema.
    if (tool.prepareArguments) prepared = tool.prepareArguments(args)
  } catch (error) {
    throw invalidArguments(tool, `参数预处理失败: ${getErrorMessage(error)}`)
  }
  if (!isRecord(prepared)) throw invalidArguments(tool, '参数预处理结果必须是 JSON 对象')
  return prepared
}

/**
 * Compiled validators by schema object, so each schema is compiled once. The weak keys let them go
 * together with the tools after a reload. A schema changed in place would still be checked by its
 * old validator.
 */
const validators = new WeakMap<object, Validator>()

function validateArguments(tool: AgentTool, params: Record<string, unknown>): void {
  let validator = validators.get(tool.parameters)
  if (!validator) {
    validator = compile(tool.parameters, { draft: '7', formats })
    validators.set(tool.parameters, validator)
  }
  const errors = validator.errors(params)
  if (errors.length === 0) return
  // An error at the root has an empty path and is shown as "/". One in the field a starts with
  // "/a".
  const details = errors.map(({ path, message }) => `${path || '/'} ${message || '参数无效'}`)
  throw invalidArguments(tool, `参数无效: ${details.join('; ')}`)
}

/**
 * Returns the error instead of throwing it, so that the throw stays visible at the call and
 * TypeScript can narrow the types after it.
 */
function invalidArguments(tool: AgentTool, reason: string): DirectToolError {
  return new DirectToolError('TOOL_ARGUMENTS_INVALID', `工具 ${tool.name} ${reason}`)
}
