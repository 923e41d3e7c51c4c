/*
 * Describes the routes that talk to an agent: the OpenAI-compatible entry, the native message
 * entry and the stop signal. The entries are plain data whose tables, commands and sample answers
 * are already Markdown strings, made by the helpers from markdown.ts and route-section.ts.
 * renderRouteSection later puts them under the same headings as the other routes. The two message
 * entries follow different conventions for answers and errors, which is why they use different
 * helpers. The texts state behaviour that is implemented elsewhere, so they have to be kept in
 * step with it by hand.
 */
import { codeBlock, jsonBlock, table } from './markdown.ts'
import {
  answerBlock,
  bodyTable,
  curl,
  errorTable,
  type RouteSection,
  type RouteValues,
  UNAUTHORIZED,
} from './route-section.ts'

/**
 * Uses two of the shared values. `baseUrl` goes into the addresses and must not end with a slash,
 * or the examples would show `//v1`. `callbackProtocols` is wording for readers, placed in the
 * `callbackUrl` row of the message table; it enforces nothing, so the caller has to pass words
 * that agree with the service's real check. The function has no side effects and builds new
 * objects on every call. The entries come back in reading order: completions, message, stop.
 */
export function describeMessageRoutes({ baseUrl, callbackProtocols }: RouteValues): RouteSection[] {
  const completionsUrl = `${baseUrl}/v1/chat/completions`
  // Shared by the synchronous and the streaming example. Their `#` line is a separate argument to
  // codeBlock, so it stands above the command as a shell comment. `--no-buffer` is passed as
  // curl's options and gives `curl --no-buffer -X POST` and the address; without it curl may hold
  // back output, and the events of a stream would not appear as they arrive.
  const messageUrl = `${baseUrl}/v1/message`
  // The completions entry uses jsonBlock and table directly: answerBlock would add `success` and
  // `requestId` at the top level, and errorTable heads its column `errorCode`, neither of which
  // fits the OpenAI format. Its `parameters` is a single string, so the table and the paragraph
  // after it are joined here with a blank line. In the message sample `no-such-model` is meant to
  // find no match, and the answer shows the result: `matched: false` with another selected name.
  // The empty strings in the stream sample are the blank lines that end SSE events.
  return [
    {
      route: 'POST /v1/chat/completions',
      purpose:
        '兼容 OpenAI Chat Completions 的入口。`stream: false` 返回标准 JSON，`stream: true` 在同一请求中以 SSE 流式返回增量。',
      authentication: `需要 Bearer Token。OpenAI 客户端可直接把 Token 用作 API Key，并把 Base URL 设为 \`${baseUrl}/v1\`。`,
      parameters: [
        bodyTable(
          ['`model`', 'string', '是', '无', '主模型配置名称或模型 ID；`auto` 表示使用 Korvane 的默认选择'],
          ['`messages`', 'array', '是', '无', 'system、developer、user 和 assistant 的文本消息'],
          ['`stream`', 'boolean', '否', '`false`', '`true` 时使用 OpenAI SSE 分块'],
          ['`n`', 'number', '否', '`1`', '只支持 1'],
          ['`korvane`', 'object', '否', '`{}`', 'Korvane 自有的智能体定位、模型和附件参数'],
        ),
        '`korvane` 支持的字段：`agentId`、`agentName`、`groupName`、`imageModelName`、`videoModelName`、`qaMode`、`files`、`timeout`。',
      ].join('\n\n'),
      examples: [
        codeBlock(
          'bash',
          curl(
            'POST',
            completionsUrl,
            {
              model: 'auto',
              messages: [{ role: 'user', content: '用一句话介绍你自己' }],
              stream: true,
              korvane: { agentName: '接口助手', timeout: 300000 },
            },
            '--no-buffer',
          ),
        ),
        codeBlock(
          'python',
          'from openai import OpenAI',
          '',
          `client = OpenAI(api_key="<token>", base_url="${baseUrl}/v1")`,
          'stream = client.chat.completions.create(',
          '    model="auto",',
          '    messages=[{"role": "user", "content": "用一句话介绍你自己"}],',
          '    stream=True,',
          '    extra_body={"korvane": {"agentName": "接口助手"}},',
          ')',
          'for chunk in stream:',
          '    print(chunk.choices[0].delta.content or "", end="", flush=True)',
        ),
      ],
      success: [
        jsonBlock({
          id: 'chatcmpl_1a2b3c4d',
          object: 'chat.completion',
          created: 1767225600,
          model: 'auto',
          choices: [
            {
              index: 0,
              message: { role: 'assistant', content: '我是 Korvane 的智能体。' },
              finish_reason: 'stop',
            },
          ],
          korvane: { requestId: 'req_xxxxxxxx', agentId: 'agent-xxx', agentName: '接口助手' },
        }),
        '流式响应的类型为 `text/event-stream`，依次发送角色分块、内容分块、结束分块和 `data: [DONE]`。',
      ],
      errors: [
        jsonBlock({
          error: { message: 'model 不能为空', type: 'invalid_request_error', param: 'model', code: null },
        }),
        table(
          ['HTTP', 'type', '触发条件'],
          [
            [
              '400',
              '`invalid_request_error`',
              '`model` 或 `messages` 无效、`n` 不为 1，或传入了外部 `tools`',
            ],
            ['401', '`authentication_error`', 'Token 缺失或错误'],
            ['404', '`invalid_request_error`', '`korvane.agentId` 对应的智能体不存在'],
            ['500', '`server_error`', '智能体执行或流式转发失败'],
          ],
        ),
      ],
      notes: [
        '`model: "auto"` 不向智能体传递 `modelName`，与原生接口不指定模型完全相同。',
        '智能体保留自己的持久历史；`messages` 按角色整理为本轮输入，不会替换历史。',
        '只有一条 user 消息时原样发送，多条消息会带上角色标签合并。',
        '支持字符串内容以及 `text` / `input_text` 内容块；不支持 `image_url`、音频和外部 `tools` / `tool_choice`。',
        'Korvane 的内部工具照常运行，但不会暴露为 OpenAI `tool_calls`，只返回可见文本。',
        '`temperature`、`top_p`、`max_tokens` 等参数不会改变智能体的模型配置。',
        'SSE 通过逐请求队列绑定，同一智能体的并发请求不会串流。',
        'SSE 每 15 秒发送一次注释心跳，避免反向代理把长时间的工具执行当作空闲连接。',
      ],
    },
    {
      route: 'POST /v1/message',
      purpose:
        '向智能体发送消息，支持同步回复、异步回调委托和原生 SSE 流；发送前可以设置智能体的模型和问答模式（即快速模式）。',
      parameters: bodyTable(
        ['`message`', 'string', '是', '无', '发送给智能体的消息'],
        [
          '`agentName`',
          'string',
          '否',
          '`main`',
          '按名称定位智能体；没有匹配时创建持久化的 API 智能体；优先于 `agentId`',
        ],
        ['`agentId`', 'string', '否', '`default`', '没有传 `agentName` 时按 ID 精确定位；没有匹配时返回 404'],
        [
          '`files`',
          'array',
          '否',
          '`[]`',
          '附件列表，每项包含 `path`（绝对路径或 HTTP/HTTPS URL）和 `description`',
        ],
        [
          '`modelName`',
          'string',
          '否',
          '保持当前设置',
          '主模型配置名称或模型 ID；重名时取第一个；没有匹配时使用系统默认模型',
        ],
        [
          '`imageModelName`',
          'string',
          '否',
          '保持当前设置',
          '生图配置名称或模型名称；没有匹配时使用系统默认配置',
        ],
        [
          '`videoModelName`',
          'string',
          '否',
          '保持当前设置',
          '视频配置名称或模型名称；没有匹配时使用系统默认配置',
        ],
        ['`qaMode`', 'boolean', '否', '保持当前设置', '`true` 开启问答模式，`false` 关闭'],
        [
          '`waitReply`',
          'boolean',
          '否',
          '`true`',
          '`true` 为同步模式，`false` 为异步回调；`stream` 为 `true` 时忽略',
        ],
        ['`stream`', 'boolean', '否', '`false`', '`true` 时返回 Korvane 原生 SSE 事件流'],
        ['`timeout`', 'number', '否', '`300000`', '同步和 SSE 模式的等待上限（毫秒）'],
        [
          '`callbackUrl`',
          'string',
          '异步必填',
          '无',
          `智能体完成后调用的 URL；允许的协议：${callbackProtocols}`,
        ],
        ['`callbackReadme`', 'string', '异步必填', '无', '说明回调的方法、请求头、请求体和鉴权方式'],
        ['`metadata`', 'object', '否', '无', '调用方自己的数据；同步响应原样返回，异步模式交给智能体'],
        ['`groupName`', 'string', '否', '无', '仅当本次请求新建智能体时，把它放入该名称的分组'],
      ),
      examples: [
        codeBlock(
          'bash',
          '# 同步回复',
          curl('POST', messageUrl, {
            agentName: '周报助手',
            groupName: '数据处理',
            message: '汇总本周的退款原因，并保存为表格',
            modelName: 'deepseek-flash',
            imageModelName: 'gpt-image-2',
            videoModelName: 'no-such-model',
            qaMode: true,
            waitReply: true,
          }),
        ),
        codeBlock(
          'bash',
          '# 流式回复',
          curl(
            'POST',
            messageUrl,
            { agentName: '周报助手', message: '继续', stream: true, timeout: 300000 },
            '--no-buffer',
          ),
        ),
      ],
      success: [
        '同步模式：',
        answerBlock({
          agentId: 'agent-xxx',
          agentName: '周报助手',
          created: true,
          apiCreated: true,
          createdBy: 'agent-api',
          agentOptions: {
            model: { requested: 'deepseek-flash', matched: true, selectedName: 'deepseek-flash' },
            imageModel: { requested: 'gpt-image-2', matched: true, selectedName: 'gpt-image-2' },
            videoModel: { requested: 'no-such-model', matched: false, selectedName: 'seedance-2.5' },
            qaMode: true,
          },
          messageId: 'msg-xxx',
          reply: '已汇总，表格保存在 /path/to/refunds.xlsx',
          status: 'done',
          durationMs: 12345,
          groupId: 'group-xxx',
          groupName: '数据处理',
          grouped: true,
          outputFiles: [{ path: '/path/to/refunds.xlsx', description: '退款原因汇总' }],
        }),
        '异步模式立即返回 `status: queued`，不包含 `reply`。',
        '流式响应的类型为 `text/event-stream`。第一条数据是 `message:start`，随后是 `message:stream` 和可选的 `execution-step:update`，最后以 `data: [DONE]` 结束。',
        codeBlock(
          'text',
          'data: {"type":"message:start","success":true,"requestId":"req_xxxxxxxx","agentId":"agent-xxx","status":"streaming"}',
          '',
          'data: {"type":"message:stream","requestId":"req_xxxxxxxx","messageId":"msg-xxx","content":"你好","done":false,"role":"assistant"}',
          '',
          'data: {"type":"message:stream","requestId":"req_xxxxxxxx","messageId":"msg-xxx","content":"","done":true,"role":"assistant"}',
          '',
          'data: [DONE]',
        ),
        'SSE 内的执行错误会先发送 `message:error`，再发送 `[DONE]`。',
      ],
      errors: [
        errorTable(
          [400, 'MESSAGE_REQUIRED', '消息缺失或为空'],
          [400, 'CALLBACK_URL_REQUIRED', '异步模式没有传 `callbackUrl`'],
          [400, 'CALLBACK_URL_INVALID', '`callbackUrl` 格式错误或协议不被允许'],
          [400, 'CALLBACK_README_REQUIRED', '异步模式没有传 `callbackReadme`'],
          UNAUTHORIZED,
          [404, 'AGENT_NOT_FOUND', '`agentId` 对应的智能体不存在'],
          [500, 'AGENT_RESOLVE_FAILED', '找不到默认智能体'],
          [500, 'AGENT_ERROR', '智能体执行失败'],
          [504, 'TIMEOUT', '同步等待超时'],
        ),
      ],
      notes: [
        '`stream: true` 在同一请求中返回原生 SSE，不需要 `callbackUrl` 或 `callbackReadme`，并忽略 `waitReply`。',
        'SSE 通过逐请求队列绑定，同一智能体的并发请求不会串流；每 15 秒发送一次注释心跳。',
        '建议用 `agentName` 定位智能体；需要精确指向稳定的 ID 时使用 `agentId`。',
        '定位顺序：`main` 以外的 `agentName`，然后是 `agentId`，最后是默认智能体；`agentName: "main"` 直接使用默认智能体。',
        '`agentOptions.*.matched: false` 表示请求的名称没有匹配，已使用系统默认配置。',
        '`groupName` 只在本次请求新建智能体时生效，不会移动已有智能体。',
        '`outputFiles` 只列出回复中出现、并且在本机存在的绝对路径。',
        '对同一智能体，设置选项和消息入队依次执行，并发请求不会互相覆盖模型。',
      ],
    },
    {
      route: 'POST /v1/stop',
      purpose:
        '停止目标智能体正在进行的生成，可用 `agentName` 或 `agentId` 定位；两者都不传时作用于默认智能体。',
      parameters: bodyTable(
        ['`agentName`', 'string', '否', '无', '推荐；按名称精确匹配，优先于 `agentId`'],
        ['`agentId`', 'string', '否', '`default`', '没有传 `agentName` 时按 ID 精确匹配'],
      ),
      examples: [codeBlock('bash', curl('POST', `${baseUrl}/v1/stop`, { agentName: '周报助手' }))],
      success: [
        answerBlock({
          agentId: 'agent-xxx',
          agentName: '周报助手',
          stopped: true,
        }),
      ],
      errors: [
        errorTable(
          UNAUTHORIZED,
          [404, 'AGENT_NOT_FOUND', '`agentName` 或 `agentId` 对应的智能体不存在'],
          [500, 'AGENT_ERROR', '停止失败'],
        ),
      ],
      notes: [
        '新的调用方建议使用 `agentName`，无需了解内部 ID。',
        '本接口只发送停止信号；没有正在运行的任务时也会安全返回。',
        '被停止的 OpenAI 和原生 SSE 请求会收到错误或结束事件，智能体已经产生的内容会保留。',
      ],
    },
  ]
}
