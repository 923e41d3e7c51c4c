import { bulletList, codeBlock, jsonBlock, table } from './markdown.ts'
import {
  answerBlock,
  curl,
  errorTable,
  pathTable,
  type RouteSection,
  type RouteValues,
  UNAUTHORIZED,
} from './route-section.ts'

export function describePageRoutes({ baseUrl }: RouteValues): RouteSection[] {
  return [
    {
      route: 'GET /v1/readme',
      purpose:
        '读取当前运行的 Agent API 的完整说明。浏览器打开时得到便于阅读的页面，智能体和脚本可以读取原始 Markdown。',
      authentication: '无需鉴权。',
      parameters: table(
        ['位置', '参数', '类型', '必填', '默认值', '说明'],
        [
          [
            'Query',
            '`format`',
            'string',
            '否',
            '自动协商',
            '`html` 强制返回页面；`text`、`md` 或 `raw` 强制返回 Markdown',
          ],
          [
            'Header',
            '`Accept`',
            'string',
            '否',
            '`*/*`',
            '包含 `text/html` 时返回页面，`text/plain` 返回 Markdown',
          ],
        ],
      ),
      examples: [
        codeBlock(
          'bash',
          '# 在浏览器中打开',
          `open "${baseUrl}/v1/readme"`,
          '',
          '# 通过请求头读取 Markdown',
          `curl -s -H "Accept: text/plain" ${baseUrl}/v1/readme`,
          '',
          '# 通过参数读取 Markdown',
          `curl -s "${baseUrl}/v1/readme?format=text"`,
        ),
      ],
      success: [
        bulletList([
          '页面：`Content-Type: text/html; charset=utf-8`',
          'Markdown：`Content-Type: text/plain; charset=utf-8`',
          '两种形式都带有 `X-Request-Id` 响应头',
        ]),
      ],
      errors: ['没有业务错误码。服务未启动或无法访问时，由客户端报告连接错误。'],
      notes: ['`format` 优先于 `Accept`。', '页面与原始 Markdown 来自同一份文档。'],
    },
    {
      route: 'GET /v1/demo',
      purpose:
        '打开 Agent API 的完整手动测试页，可验证鉴权、创建智能体、模型列表、OpenAI JSON 与 SSE、原生同步消息、工作提示词以及受限的删除操作。',
      authentication: '打开页面无需鉴权；页面调用受保护的接口时，使用在页面中输入的 Token。',
      examples: [codeBlock('bash', `open "${baseUrl}/v1/demo"`)],
      success: ['返回一个独立的测试页，类型为 `text/html; charset=utf-8`。'],
      errors: ['没有业务错误。服务无法访问时，由浏览器报告连接错误。'],
      notes: '测试页只用于人工联调，请勿接入生产流程。',
    },
  ]
}

export function describeStateRoutes({ baseUrl, version }: RouteValues): RouteSection[] {
  const agentsUrl = `${baseUrl}/v1/agent`
  return [
    {
      route: 'GET /v1/status',
      purpose: '检查服务是否可用，并读取版本、运行时长和智能体数量。',
      examples: [codeBlock('bash', curl('GET', `${baseUrl}/v1/status`))],
      success: [
        answerBlock({
          version,
          mainAgentId: 'default',
          agentCount: 3,
          uptime: 3600,
        }),
      ],
      errors: [errorTable(UNAUTHORIZED)],
      notes: [
        '`uptime` 的单位是秒。',
        '`mainAgentId` 是默认智能体的 ID。',
        '`agentCount` 是当前智能体的数量。',
      ],
    },
    {
      route: 'GET /v1/agent',
      purpose: '列出所有智能体和智能体分组，并标明哪些是通过 Agent API 创建的。',
      examples: [codeBlock('bash', curl('GET', agentsUrl))],
      success: [
        answerBlock({
          agents: [
            {
              agentId: 'default',
              agentName: 'Korvane',
              type: 'normal',
              isMain: true,
              status: 'idle',
              apiCreated: false,
              createdBy: 'korvane',
            },
          ],
          groups: [
            { id: 'group-xxx', name: '数据处理', agentIds: ['agent-xxx'], sortOrder: 0, apiCreated: true },
          ],
        }),
      ],
      errors: [errorTable(UNAUTHORIZED)],
      notes: [
        '`status: processing` 表示智能体正在工作，后续消息会排队。',
        '连接器智能体的名称可能带有 `FS-`、`WX-` 等前缀。',
        '删除接口只作用于 `apiCreated: true` 的资源。',
      ],
    },
    {
      route: 'GET /v1/agent/:agentId/history',
      purpose:
        '以 Korvane 原生 JSONL 格式下载智能体的完整聊天记录，每行一条消息，不受窗口只显示最近 100 轮的限制。',
      parameters: pathTable('agentId', '智能体 ID，从 `GET /v1/agent` 获取'),
      examples: [
        codeBlock('bash', curl('GET', `${agentsUrl}/agent-xxx/history`, undefined, '-o agent-history.jsonl')),
      ],
      success: [
        bulletList([
          'HTTP 状态码 200',
          '`Content-Type: application/x-ndjson; charset=utf-8`',
          '`Content-Disposition: attachment`，文件名包含智能体的名称和 ID',
          '`X-Message-Count`：导出的消息数量',
        ]),
        codeBlock(
          'jsonl',
          JSON.stringify({ role: 'user', content: '你好', timestamp: 1767225600000, roundN: 1 }),
          JSON.stringify({
            role: 'assistant',
            content: '你好，有什么可以帮你？',
            timestamp: 1767225602000,
            roundN: 1,
          }),
        ),
      ],
      errors: [
        errorTable(
          UNAUTHORIZED,
          [404, 'AGENT_NOT_FOUND', '智能体不存在'],
          [500, 'INTERNAL_ERROR', '会话存储未初始化或读取失败'],
        ),
      ],
      notes: [
        '可以下载任何现有智能体的记录，不限于通过 API 创建的智能体。',
        '记录为空时仍返回 200、空的 `.jsonl` 文件和 `X-Message-Count: 0`。',
        '每行保留原生消息字段，包括轮次、模型、工具执行步骤和其他元数据。请逐行解析，不要当作一个 JSON 文档。',
        '响应带有 `Cache-Control: no-store`，代理不会保留聊天内容。',
      ],
    },
    {
      route: 'GET /v1/models',
      purpose: '一次读取已配置的主模型、生图模型和视频模型列表；响应同时可作为 OpenAI 客户端的模型列表。',
      examples: [codeBlock('bash', curl('GET', `${baseUrl}/v1/models`))],
      success: [
        jsonBlock({
          object: 'list',
          data: [{ id: 'deepseek-flash', object: 'model', created: 0, owned_by: 'korvane' }],
          success: true,
          requestId: 'req_xxxxxxxx',
          models: [
            {
              id: 'model-xxx',
              name: 'deepseek-flash',
              model: 'deepseek-flash',
              provider: 'korvane',
              isDefault: true,
            },
          ],
          imageModels: [
            {
              id: 'image-xxx',
              name: 'gpt-image-2',
              model: 'gpt-image-2',
              provider: 'korvane',
              isDefault: true,
            },
          ],
          videoModels: [
            {
              id: 'video-xxx',
              name: 'seedance-2.5',
              model: 'seedance-2.5',
              provider: 'korvane-seedance',
              isDefault: true,
            },
          ],
        }),
      ],
      errors: [errorTable(UNAUTHORIZED, [500, 'INTERNAL_ERROR', '读取模型配置失败'])],
      notes: [
        'OpenAI 客户端读取 `object` 和 `data`，原生调用方读取 `models`、`imageModels` 和 `videoModels`。',
        '`data` 只包含主聊天模型。',
        '三个原生列表保持配置中的顺序。',
        '`name` 或 `model` 都可以作为 `modelName`、`imageModelName` 或 `videoModelName` 传入。',
        '某类模型没有配置时，对应列表为空。',
        '只返回选择模型所需的信息，绝不返回 API Key 或 API 地址。',
      ],
    },
  ]
}
