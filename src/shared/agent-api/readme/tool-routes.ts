import { codeBlock } from './markdown.ts'
import {
  answerBlock,
  bodyTable,
  curl,
  errorTable,
  type RouteSection,
  type RouteValues,
  UNAUTHORIZED,
} from './route-section.ts'

const TOOLS =
  '`computer_use`、`smart_decision`、`bash`、`edit`、`write`、`image_generation`、`video_generation`、`web_search`、`doc_analysis`、`whisper_audio_analysis`、`media_analysis`、`browser`'

/** One call for each tool that is open to other programs, some with variants. */
const CALLS: [comment: string, call: { tool: string; arguments: object; timeoutMs?: number }][] = [
  ['1. computer_use：列出桌面窗口', { tool: 'computer_use', arguments: { action: 'list_windows' } }],
  [
    '2. smart_decision：由外部决策模型 Vad 根据 state 回答 questions',
    {
      tool: 'smart_decision',
      arguments: {
        state: '客户说商品三天前签收，外包装破损，希望换货。',
        questions: {
          next_step: {
            type: 'choice',
            instructions: '选择客服的下一步',
            criteria: { exchange: '符合换货条件', ask_photo: '需要先提供照片', reject: '不符合换货条件' },
          },
          is_urgent: {
            type: 'noul',
            instructions: '判断是否需要当天处理',
            criteria: { true: '客户明确要求尽快处理', false: '没有时间要求' },
          },
        },
      },
    },
  ],
  ['3. bash：执行命令，仍经过 Korvane 的安全检查', { tool: 'bash', arguments: { command: 'pwd' } }],
  [
    '4. edit：精确替换一个文件中的文本；一次调用中的所有 edits 必须属于同一个 path',
    {
      tool: 'edit',
      arguments: { path: '/path/to/notes.md', edits: [{ oldText: '草稿', newText: '定稿' }] },
    },
  ],
  [
    '5. write：在安全边界内写入文件',
    { tool: 'write', arguments: { path: '/path/to/report.md', content: '# 报告\n' } },
  ],
  [
    '6. image_generation：生成图片',
    {
      tool: 'image_generation',
      arguments: {
        prompt: '清晨的山谷，水彩风格',
        aspectRatio: '16:9',
        resolution: '1K',
        outputPath: '/path/to/images',
      },
    },
  ],
  [
    '7. video_generation：生成 5 秒 720p 视频',
    {
      tool: 'video_generation',
      arguments: {
        prompt: '海浪缓缓拍打沙滩',
        duration: 5,
        resolution: '720p',
        outputPath: '/path/to/videos',
      },
      timeoutMs: 300000,
    },
  ],
  [
    '8. web_search：通过 Tavily 搜索网页',
    {
      tool: 'web_search',
      arguments: {
        query: 'HTTP 状态码 504 的含义',
        maxResults: 5,
        searchDepth: 'basic',
        topic: 'general',
        includeDomains: ['developer.mozilla.org'],
      },
    },
  ],
  [
    '9. doc_analysis：解析安全边界内的 PDF，并把完整结果写成 Markdown',
    {
      tool: 'doc_analysis',
      arguments: { filePath: '/path/to/contract.pdf', outputPath: '/path/to/contract.md' },
    },
  ],
  [
    '10. whisper_audio_analysis：转写本地音频',
    { tool: 'whisper_audio_analysis', arguments: { filePath: '/path/to/meeting.mp3', language: 'zh' } },
  ],
  [
    '11a. media_analysis：指定模型 ID，使用该多模态模型自身的图片分析能力；模型 ID 来自 GET /v1/models',
    {
      tool: 'media_analysis',
      arguments: { filePath: '/path/to/photo.jpg', prompt: '描述图片内容', model: 'gpt-5.5' },
    },
  ],
  [
    '11b. media_analysis：不传 model，使用系统默认模型',
    { tool: 'media_analysis', arguments: { filePath: '/path/to/photo.jpg', prompt: '描述图片内容' } },
  ],
  [
    '11c. media_analysis：传入 Kerth-VL-Video-8B（不区分大小写），强制使用 Kerth Gateway 分析图片',
    {
      tool: 'media_analysis',
      arguments: { filePath: '/path/to/photo.jpg', prompt: '描述图片内容', model: 'Kerth-VL-Video-8B' },
    },
  ],
  [
    '11d. media_analysis：视频始终由 Kerth Gateway 分析，忽略 model',
    { tool: 'media_analysis', arguments: { filePath: '/path/to/clip.mp4', prompt: '概括视频内容' } },
  ],
  ['12. browser：先打开网页', { tool: 'browser', arguments: { action: 'open', url: 'https://example.com' } }],
  [
    '    再获取快照；页面发生任何变化后，都必须立即重新获取快照',
    { tool: 'browser', arguments: { action: 'snapshot', interactive: false } },
  ],
]

export function describeToolRoutes({ baseUrl }: RouteValues): RouteSection[] {
  const callUrl = `${baseUrl}/v1/tools/call`
  return [
    {
      route: 'GET /v1/tools',
      purpose: '读取外部调用方可以直接调用的工具及其参数 Schema。',
      parameters: '没有查询参数。列表按当前系统配置加载，使用系统安全边界、全局工具开关和全局工具配置。',
      examples: [codeBlock('bash', curl('GET', `${baseUrl}/v1/tools`))],
      success: [
        `返回当前配置下实际已加载并可用的工具的名称、说明和参数 Schema。开放的 12 个工具为：${TOOLS}。`,
      ],
      errors: [errorTable(UNAUTHORIZED, [500, 'TOOL_EXECUTION_FAILED', '读取工具列表失败'])],
      notes: [
        '列表取决于系统级工作区、全局工具配置和已停用的工具。例如，`computer_use` 只在 macOS 上出现；没有语音运行环境时，`whisper_audio_analysis` 可能不出现。',
        '工具接口不绑定任何智能体，也不读取任何智能体的会话。',
      ],
    },
    {
      route: 'POST /v1/tools/call',
      purpose: `以统一格式直接调用一个开放的内置工具：${TOOLS}。调用使用系统安全边界和全局工具配置，不绑定任何智能体或会话。`,
      parameters: bodyTable(
        ['`tool`', 'string', '是', '无', '工具名称'],
        ['`arguments`', 'object', '是', '无', '传给工具的参数对象，必须符合该工具的 Schema'],
        [
          '`timeoutMs`',
          'number',
          '否',
          '`300000`',
          '本次调用的时间上限（毫秒），服务端限制在 1 到 300000 之间',
        ],
      ),
      examples: [
        '以下示例覆盖全部 12 个开放工具。请求只需要工具名称和符合 Schema 的 `arguments`。',
        codeBlock(
          'bash',
          CALLS.map(([comment, call]) => `# ${comment}\n${curl('POST', callUrl, call)}`).join('\n\n'),
        ),
        '后续的浏览器点击、填写和切换标签页必须使用最近一次快照返回的 `@ref` 或 `tabRef`，不要猜测引用。',
        '`media_analysis` 的 `model` 可选，可填模型 ID、配置 ID 或配置名称，只支持 GPT、Claude、Gemini、Grok 和 DeepSeek 的多模态模型；不传时使用系统默认模型，模型 ID 来自 `GET /v1/models`。无论是否传入该参数，视频分析始终使用 Kerth Gateway。',
      ],
      success: [
        answerBlock({
          tool: 'bash',
          toolCallId: 'external-bash-1767225600000abc1234',
          durationMs: 42,
          result: { content: [{ type: 'text', text: '/path/to/workspace' }] },
        }),
      ],
      errors: [
        errorTable(
          [400, 'TOOL_ARGUMENTS_INVALID', '`arguments` 不是对象，或不符合工具的 Schema'],
          UNAUTHORIZED,
          [403, 'TOOL_NOT_ALLOWED', '工具不在开放列表中'],
          [404, 'TOOL_UNAVAILABLE', '工具不存在或当前不可用'],
          [504, 'TOOL_TIMEOUT', '超过 `timeoutMs`'],
          [500, 'TOOL_EXECUTION_FAILED', '工具执行失败'],
        ),
      ],
      notes: [
        '`bash`、`write` 和 `edit` 仍受当前安全边界、危险命令拦截和工具配置约束，本接口不会绕过任何一项。',
        '`computer_use` 只能在 macOS 的非容器模式下使用，并且仍需要系统的辅助功能和屏幕录制权限；`browser` 需要可用的 Chrome 浏览器自动化环境。',
        '媒体、搜索、文档和语音工具仍依赖各自的模型、API Key、Python 或语音运行环境以及工具配置。',
        '工具按系统级配置加载，不产生聊天消息，也不读写任何智能体的会话。',
        '外部调用不会写入智能体的历史记录，`result` 是工具的原始结果。',
      ],
    },
  ]
}
