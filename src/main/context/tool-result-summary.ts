import { estimateTextTokens } from '#main/utils/token-estimator.ts'
import { safeJsonStringify } from '#shared/utils/json.ts'

const MAX_IMPORTANT_LINES = 20
const IMPORTANT_LINE_RE =
  /\b(?:error|failed|failure|exception|traceback|timeout|denied|not found|cannot)\b|无法|失败|错误|异常|超时|拒绝|不存在/i

/** The first hint whose pattern matches the tool's name is given. */
const KIND_HINTS: readonly (readonly [toolName: RegExp, hint: string])[] = [
  [
    /read/,
    '工具类型提示: 文件读取结果已被压缩；优先依据保留片段继续推理，不要整文件重读；只有需要未保留的精确行段时，使用原 path + offset/limit 定点读取。',
  ],
  [
    /search/,
    '工具类型提示: 搜索结果已被压缩；优先使用保留的命中文件/上下文继续分析，只有缺少具体实现细节时再读取对应文件片段。',
  ],
  [/^bash$|exec/, '工具类型提示: 命令输出已被压缩；优先关注错误/最后输出片段，不要无原因重复执行同一命令。'],
  [
    /knowledge/,
    '工具类型提示: 知识库结果已被压缩；优先保留 answer/source 线索，只有用户要求更精确依据时再查询。',
  ],
]

export interface SummaryOptions {
  toolName: string
  toolArguments?: Record<string, unknown>
  /** Whether the result belongs to an earlier round. */
  isHistory: boolean
  headChars: number
  tailChars: number
}

/** What the model keeps of a long tool result, and how it gets back the parts that it misses. */
export function buildStructuredSummary(text: string, options: SummaryOptions): string {
  const { toolName, toolArguments, isHistory, headChars, tailChars } = options
  const lines = text.split(/\r?\n/)
  const importantLines = pickImportantLines(lines)
  const head = text.slice(0, Math.max(0, headChars)).trim()
  const tail = tailChars > 0 ? text.slice(-tailChars).trim() : ''
  return [
    '[工具结果已结构化压缩]',
    `工具: ${toolName}`,
    `阶段: ${isHistory ? '历史轮' : '当前轮'}`,
    `原始规模: ${text.length} 字符 / 约 ${estimateTextTokens(text)} tokens / ${lines.length} 行`,
    '压缩原则: 已保留关键错误线索、开头和结尾；对应 toolCall 已包含工具名和参数，不在 toolResult 中重复展示；不要因为看到压缩提示就自动重复读取，只有需要精确未保留片段时才按对应 toolCall 定点回读。',
    ...buildToolSpecificHint(toolName, toolArguments),
    ...(importantLines.length > 0 ? ['', '【错误/关键线索】', ...importantLines] : []),
    ...(head ? ['', `【开头片段，前 ${headChars} 字符内】`, head] : []),
    ...(tail && tail !== head ? ['', `【结尾片段，后 ${tailChars} 字符内】`, tail] : []),
  ].join('\n')
}

/** The lines that tell of trouble, with their neighbours and numbers. */
function pickImportantLines(lines: readonly string[]): string[] {
  const picked = new Set<string>()
  for (let position = 0; position < lines.length && picked.size < MAX_IMPORTANT_LINES; position++) {
    if (!IMPORTANT_LINE_RE.test(lines[position]!)) continue
    const start = Math.max(0, position - 1)
    lines.slice(start, position + 2).forEach((line, offset) => {
      picked.add(`${start + offset + 1}: ${line}`)
    })
  }
  return [...picked].slice(0, MAX_IMPORTANT_LINES)
}

function buildToolSpecificHint(toolName: string, toolArguments: Record<string, unknown> = {}): string[] {
  const name = toolName.toLowerCase()
  const kindHint = KIND_HINTS.find(([pattern]) => pattern.test(name))?.[1]
  const hints = kindHint ? [kindHint] : []
  // Long arguments hold contents; a path among them stands near the beginning.
  if (/"paths?"\s*:/.test(safeJsonStringify(toolArguments, true).slice(0, 400))) {
    hints.push('回读策略: 已保留路径参数；如需补充，只读取必要文件片段，避免再次拉取超大结果。')
  }
  return hints
}
