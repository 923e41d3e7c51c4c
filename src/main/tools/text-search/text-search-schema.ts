/*
 * Defines what a text search accepts and repairs arguments that arrive as text where another type
 * is due. The schema describes the fields to the model, while the preparation converts a text only
 * when its meaning is plain. Whatever can't be converted stays as it was, so a check against the
 * schema still sees the wrong type.
 */
import { safeJsonParse } from '#shared/utils/json.ts'

/**
 * These limits serve the schema and also the tool, which clamps to them again. The descriptions
 * below repeat both numbers as plain text and must change along with them.
 */
export const MAX_CONTEXT_LINES = 20
export const MAX_MATCHES = 1000

/** Built and downloaded files, and what else a home folder holds. */
export const DEFAULT_EXCLUDE_DIRS = [
  'node_modules',
  'dist',
  'dist-electron',
  'dist-server',
  'dist-web',
  'build',
  'coverage',
  'out',
  'target',
  'release',
  'releases',
  'artifacts',
  '.git',
  '.next',
  '.turbo',
  '.cache',
  '.parcel-cache',
  '.vscode',
  '.idea',
  'Library',
  'Applications',
  'Movies',
  'Music',
  'Pictures',
  'Public',
  '.Trash',
]

/**
 * Kept by hand beside the schema: the fields without a question mark are those listed there as
 * required. Defaults are filled in by the tool, not here.
 */
export type TextSearchParams = {
  patterns: string[]
  paths: string[]
  regex?: boolean
  caseSensitive?: boolean
  contextLines?: number
  filePattern?: string
  excludeDirs?: string[]
  groupBy?: 'file' | 'pattern'
  maxMatches?: number
}

export const TextSearchSchema = {
  type: 'object',
  required: ['patterns', 'paths'],
  properties: {
    patterns: {
      type: 'array',
      items: { type: 'string' },
      minItems: 1,
      maxItems: 20,
      description: '搜索模式数组（字符串或正则），命中任一即算匹配。至少 1 个，最多 20 个',
    },
    paths: {
      type: 'array',
      items: { type: 'string' },
      minItems: 1,
      description:
        '搜索路径数组（必填，相对或绝对）。相对路径基于当前工作目录解析。示例：["src"] 或 ["src/main", "src/renderer"]',
    },
    regex: { type: 'boolean', description: '是否将 patterns 当作正则表达式。默认 false（按字面字符串匹配）' },
    caseSensitive: { type: 'boolean', description: '是否大小写敏感。默认 true' },
    contextLines: {
      type: 'number',
      minimum: 0,
      maximum: MAX_CONTEXT_LINES,
      description: '每个匹配的上下文行数（前后各 N 行）。默认 2，最大 20',
    },
    filePattern: {
      type: 'string',
      description: 'glob 文件过滤（如 "*.ts"、"*.{ts,tsx}"、"*.md"）。默认无过滤',
    },
    excludeDirs: {
      type: 'array',
      items: { type: 'string' },
      description:
        '排除的目录名。默认排除 node_modules/dist/dist-electron/dist-server/dist-web/.git/build/coverage 等构建目录，以及 Library/Applications 等 macOS 系统目录',
    },
    groupBy: {
      type: 'string',
      enum: ['file', 'pattern'],
      description: '分组方式：file（按文件）或 pattern（按搜索模式）。默认 file',
    },
    maxMatches: {
      type: 'number',
      minimum: 1,
      maximum: MAX_MATCHES,
      description: '最大匹配数（防止结果过大）。默认 200，最大 1000',
    },
  },
}

/** Models write lists, numbers and truth values as texts at times. */
export function prepareTextSearchArguments(args: unknown): TextSearchParams {
  // What isn't an object fails the check that follows.
  if (typeof args !== 'object' || args === null) return args as TextSearchParams
  // A shallow copy, so that the caller's object keeps its original values.
  const prepared: Record<string, unknown> = { ...args }
  for (const [name, value] of Object.entries(prepared)) {
    if (typeof value === 'string') prepared[name] = readText(name, value)
  }
  return prepared as TextSearchParams
}

function readText(name: string, text: string): unknown {
  switch (name) {
    case 'patterns':
    case 'paths':
    case 'excludeDirs': {
      // A text that doesn't begin with a bracket, such as `src`, isn't taken for a list of one. A
      // broken list such as `[broken` also comes back unchanged.
      const list = text.trim().startsWith('[') ? safeJsonParse<unknown>(text, undefined) : undefined
      return Array.isArray(list) ? list : text
    }
    case 'contextLines':
    case 'maxMatches':
      // `5` becomes 5, while `x` gives NaN and stays a text.
      return Number.isFinite(Number(text)) ? Number(text) : text
    case 'regex':
    case 'caseSensitive':
      // Case doesn't matter, so `TRUE` becomes true, but `yes` stays a text.
      return ['true', 'false'].includes(text.toLowerCase()) ? text.toLowerCase() === 'true' : text
    default:
      return text
  }
}
