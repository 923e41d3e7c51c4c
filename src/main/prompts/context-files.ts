import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Prompts')

/** In UTF-16 units. */
const MAX_CONTEXT_FILE_LENGTH = 50_000
const HEAD_SHARE = 0.7
const TAIL_SHARE = 0.2
/** What every agent is told about itself and its tools. */
const CORE_TEMPLATE = 'AGENT.md'

export interface ContextFile {
  path: string
  content: string
  truncated: boolean
  originalLength: number
}

/** The files that come with the program. One that can't be read is left out. */
export function loadContextFiles(maximum = MAX_CONTEXT_FILE_LENGTH, names = [CORE_TEMPLATE]): ContextFile[] {
  return names.flatMap((name) => {
    try {
      const text = readFileSync(fileURLToPath(new URL(`templates/${name}`, import.meta.url)), 'utf8')
      return [cutContextFile(name, text, maximum)]
    } catch (error) {
      logger.error(`❌ 加载模板文件失败: ${name}`, error)
      return []
    }
  })
}

export function cutContextFile(name: string, text: string, maximum = MAX_CONTEXT_FILE_LENGTH): ContextFile {
  const whole = text.trimEnd()
  if (whole.length <= maximum) {
    return { path: name, content: whole, truncated: false, originalLength: whole.length }
  }
  logger.warn(`⚠️ ${name} 过长: ${whole.length} 字符，上限 ${maximum}`)
  const head = Math.floor(maximum * HEAD_SHARE)
  const tail = Math.floor(maximum * TAIL_SHARE)
  const content = [
    whole.slice(0, head),
    '',
    `[...已截断，请使用工具读取 ${name} 查看完整内容...]`,
    `（已截断 ${name}: 保留了前 ${head} 字符 + 后 ${tail} 字符，共 ${whole.length} 字符）`,
    '',
    whole.slice(-tail),
  ].join('\n')
  return { path: name, content, truncated: true, originalLength: whole.length }
}

/** The core template comes without a heading of its own. */
export function buildContextSection(files: readonly ContextFile[]): string[] {
  if (files.length === 0) return []
  const sections = files.flatMap(({ path, content, truncated, originalLength }) => [
    ...(path.toLowerCase() === CORE_TEMPLATE.toLowerCase() ? [] : [`### ${path}`, '']),
    ...(truncated ? [`（注意：此文件已被截断，原始长度 ${originalLength} 字符）`, ''] : []),
    content,
    '',
  ])
  return ['## 项目上下文', '', '以下上下文已合并生效：', '', ...sections]
}
