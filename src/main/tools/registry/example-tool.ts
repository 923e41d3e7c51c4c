/*
 * A sample plugin whose one tool greets, calculates or echoes. The create method hands out
 * exampleTool, whose execute passes the parameters to run and wraps the returned text in a result.
 * The helpers below simply throw on bad input; execute catches that and answers with isError, so
 * the message reaches the caller as text. Arithmetic is left to calculate.
 */
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { calculate } from './arithmetic.ts'
import type { ToolPlugin } from './tool-interface.ts'

// A template for a plugin of your own. It isn't among the built-in tools.

const logger = createLogger('Example Tool')

// A type alias: a tool with an interface for its parameters doesn't fit into a list of tools.
type ExampleParams = {
  /**
   * Decides which of the optional fields is needed: name for greet, expression for calculate,
   * message for echo. The schema can't express this, so run checks it.
   */
  action: 'greet' | 'calculate' | 'echo'
  name?: string
  expression?: string
  message?: string
}

const ExampleSchema = {
  type: 'object',
  properties: {
    action: {
      type: 'string',
      enum: ['greet', 'calculate', 'echo'],
      description: '操作类型：greet (问候), calculate (计算), echo (回显)',
    },
    name: { type: 'string', description: '名字（用于 greet 操作）' },
    expression: { type: 'string', description: '数学表达式（用于 calculate 操作）' },
    message: { type: 'string', description: '消息内容（用于 echo 操作）' },
  },
  required: ['action'],
}

export const plugin: ToolPlugin = {
  metadata: {
    id: 'example',
    name: '示例工具',
    description: '这是一个示例工具，展示如何创建自定义工具',
    version: '1.0.0',
    author: 'Korvane',
    category: 'custom',
    tags: ['example', 'demo'],
    requiresConfig: false,
  },
  validateConfig: () => ({ valid: true }),
  async initialize() {
    logger.info('初始化...')
  },
  create({ workspaceDir, sessionId }) {
    logger.info('创建工具实例')
    logger.info(`   工作目录: ${workspaceDir}`)
    logger.info(`   会话 ID: ${sessionId}`)
    // The same object serves every session, so it must not hold anything that belongs to one. It
    // is declared further down, which works because create reads it when called, after the module
    // has loaded.
    return exampleTool
  },
  async cleanup() {
    logger.info('清理...')
  },
}

// biome-ignore lint/style/noDefaultExport: the registry looks for a plugin there first
export default plugin

const exampleTool: AgentTool<ExampleParams> = {
  name: 'example_tool',
  label: '示例工具',
  description: '执行示例操作：问候、计算、回显',
  parameters: ExampleSchema,
  async execute(_toolCallId, params, signal): Promise<ToolResult> {
    const { action } = params
    logger.info(`执行操作: ${action}`)
    try {
      // Throws into the catch below, so a cancellation also becomes a failed answer instead of a
      // rejection.
      assertNotAborted(signal)
      const text = run(params)
      assertNotAborted(signal)
      return { content: [{ type: 'text', text }], details: { action, success: true } }
    } catch (error) {
      logger.error('执行失败:', error)
      const message = getErrorMessage(error)
      return {
        content: [{ type: 'text', text: `❌ 执行失败: ${message}` }],
        details: { error: message, success: false },
        isError: true,
      }
    }
  },
}

function run({ action, name, expression, message }: ExampleParams): string {
  switch (action) {
    case 'greet':
      return `你好，${requireArgument(name, 'name')}！欢迎使用 Korvane 示例工具。`
    case 'calculate':
      return describeResult(requireArgument(expression, 'expression'))
    case 'echo':
      return `回显: ${requireArgument(message, 'message')}`
    // The type rules this case out, but the value arrives at run time and may be something else.
    default:
      throw new Error(`未知操作: ${action}`)
  }
}

function describeResult(expression: string): string {
  try {
    return `计算结果: ${expression} = ${calculate(expression)}`
  } catch (error) {
    // Names the failing step before execute adds its own prefix: "(1+2" ends as ❌ 执行失败: 计算失败:
    // 缺少右括号.
    throw new Error(`计算失败: ${getErrorMessage(error)}`)
  }
}

function requireArgument(value: string | undefined, name: string): string {
  // An empty text counts as missing too, so echoing one fails with 缺少参数: message.
  if (!value) throw new Error(`缺少参数: ${name}`)
  return value
}

function assertNotAborted(signal?: AbortSignal): void {
  if (signal?.aborted) throw new DOMException('操作被取消', 'AbortError')
}
