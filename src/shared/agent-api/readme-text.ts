/*
 * Assembles the API contract as one Markdown string from fixed Chinese text, the caller's values
 * and the route descriptions. The describe functions turn the options into RouteSection objects,
 * renderRouteSection turns those into headed Markdown, and the general chapters are placed before
 * and after them. The result depends on the options alone.
 */
import { describeAgentRoutes } from './readme/agent-routes.ts'
import { bulletList, codeBlock, jsonBlock, table } from './readme/markdown.ts'
import { describeMessageRoutes } from './readme/message-routes.ts'
import { type RouteValues, renderRouteSection } from './readme/route-section.ts'
import { describePageRoutes, describeStateRoutes } from './readme/service-routes.ts'
import { describeToolRoutes } from './readme/tool-routes.ts'

export interface AgentApiReadmeOptions extends RouteValues {
  /** What kind of installation it is. */
  environment: string
  /**
   * One Markdown bullet per entry, so an entry should stay on one line.
   */
  connectionNotes: readonly string[]
  tokenInstructions: readonly string[]
}

/**
 * Rows are in ascending order of status. The code stands here without backticks, which are added
 * when the table is built, while the other cells are already Markdown. The route descriptions list
 * their own codes separately, so a new code has to be entered in both places.
 */
const ERROR_CODES: [status: string, code: string, meaning: string, advice: string][] = [
  ['400', 'MESSAGE_REQUIRED', '消息缺失', '传入非空消息'],
  ['400', 'CALLBACK_URL_REQUIRED', '异步模式没有传 `callbackUrl`', '补充回调地址'],
  ['400', 'CALLBACK_URL_INVALID', '`callbackUrl` 格式错误或协议不被允许', '使用允许协议的完整 URL'],
  ['400', 'CALLBACK_README_REQUIRED', '异步模式没有传回调说明', '说明方法、请求头、请求体和鉴权方式'],
  [
    '400',
    'WORKSPACE_INVALID',
    '容器模式的工作区超出允许范围',
    '使用 `/data`、`/tmp` 或 `/private/tmp` 下的容器路径',
  ],
  ['401', 'UNAUTHORIZED', 'Token 缺失或错误', '检查 Token'],
  [
    '403',
    'WORK_PROMPT_FORBIDDEN',
    '为非 API 创建的智能体设置工作提示词',
    '只操作 `apiCreated=true` 的智能体',
  ],
  ['403', 'AGENT_DELETE_FORBIDDEN', '删除受保护的智能体', '只删除通过 API 创建的智能体'],
  ['403', 'AGENT_GROUP_DELETE_FORBIDDEN', '删除受保护的分组', '只删除通过 API 创建的分组'],
  ['404', 'AGENT_NOT_FOUND', '智能体不存在', '调用 `/v1/agent` 确认 ID'],
  ['404', 'AGENT_GROUP_NOT_FOUND', '分组不存在', '调用 `/v1/agent` 确认 `groupId`'],
  ['500', 'AGENT_RESOLVE_FAILED', '默认智能体状态异常', '重启 Korvane 并查看日志'],
  ['500', 'AGENT_ERROR', '智能体执行失败', '根据 `error` 处理或重试'],
  ['500', 'INTERNAL_ERROR', '服务端意外错误', '提供 `requestId` 以便查找日志'],
  ['504', 'TIMEOUT', '同步等待超时', '增大 `timeout`，或使用流式或异步模式'],
]

/** The Agent API's one written contract, in Markdown. Installations differ only in the given values. */
export function renderAgentApiReadmeMarkdown(options: AgentApiReadmeOptions): string {
  // `callbackProtocols` is not read here; it reaches the message routes through the whole
  // `options` object.
  const { version, baseUrl, environment, connectionNotes, tokenInstructions } = options
  // This order is the order of the chapters in the text. flatMap is needed because a describe
  // function returns a list of sections.
  const routes = [
    describePageRoutes,
    describeToolRoutes,
    describeStateRoutes,
    describeMessageRoutes,
    describeAgentRoutes,
  ].flatMap((describe) => describe(options))
  // One entry is one Markdown block. A list, table or code block has to arrive as a single string,
  // because entries are later separated by a blank line, which would split it.
  const blocks = [
    '# Korvane Agent API',
    '外部智能体、脚本和自动化系统可以通过 HTTP 与 Korvane 对话。',
    bulletList([`版本：${version}`, `运行环境：${environment}`, `当前地址：${baseUrl}`]),

    '## 连接与认证',
    bulletList(connectionNotes),
    '### Token 获取',
    bulletList(tokenInstructions),
    '> Token 文件的权限为 0600。除 `GET /v1/readme` 和 `GET /v1/demo` 外，所有接口都需要鉴权。',
    '### HTTP 鉴权',
    codeBlock('http', 'Authorization: Bearer <token>'),

    '## 通用响应约定',
    '### 成功响应',
    bulletList([
      'HTTP 状态码通常为 200。',
      '原生 JSON 响应包含 `success: true` 和本次请求的 `requestId`。',
      'OpenAI 兼容接口使用标准的 `chat.completion` 和 `chat.completion.chunk` 结构。',
      '所有响应都带有 `X-Request-Id` 响应头，可用于对应服务端日志。',
    ]),
    '### 错误响应',
    jsonBlock({
      success: false,
      errorCode: '<稳定的错误码>',
      error: '<错误说明>',
      requestId: 'req_xxxxxxxx',
    }),
    '原生接口的调用方请先判断 `errorCode`。`/v1/chat/completions` 使用 OpenAI 错误结构，即包含 `message`、`type`、`param` 和 `code` 的 `error` 对象。',

    ...routes.map(renderRouteSection),

    '## 错误码总表',
    table(
      ['HTTP', 'errorCode', '含义', '建议处理'],
      ERROR_CODES.map(([status, code, meaning, advice]) => [status, `\`${code}\``, meaning, advice]),
    ),

    '## 请求跟踪',
    '每个请求都有一个短 ID，形式为 `req_` 加 8 位十六进制数字。它出现在：',
    bulletList(['`X-Request-Id` 响应头', 'JSON 响应体的 `requestId`', '服务端日志中方括号内的 ID']),
    '反馈问题时请保留 `requestId`。',
  ]
  // The blank line ends a list or table before the next heading or paragraph begins.
  return `${blocks.join('\n\n')}\n`
}
