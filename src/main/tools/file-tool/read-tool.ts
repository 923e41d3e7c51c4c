/*
 * Answers part of a text file, either a range of lines or the surroundings of lines that match a
 * pattern. Raw arguments are first given the expected names and types, then the path is resolved
 * against the workspace, and a pattern that isn't blank decides which way is taken. Both open the
 * file through the same helper, which tells a missing file from other errors, and both close it
 * when they are done. Files named like images are answered with their path and size instead of
 * content.
 */
import type { FileHandle } from 'node:fs/promises'
import path from 'node:path'
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { resolveWorkspacePath } from '#main/base/paths.ts'
import { createFailedResult } from '#main/tools/failed-result.ts'
import { openAllowedFile } from '#main/utils/path-security.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { normalizeToolParams } from './file-arguments.ts'
import { readExcerpt } from './read-excerpt.ts'
import { executeReadWithPattern } from './read-with-pattern.ts'

const DEFAULT_CONTEXT_LINES = 15
const DEFAULT_MATCHES = 20
/** Of either. */
const MAX_PATTERN_NUMBER = 100

const IMAGE_READ_EXTENSIONS = ['.jpg', '.jpeg', '.png', '.gif', '.webp', '.bmp', '.tiff', '.tif']

export type ReadParams = {
  path: string
  offset?: number
  limit?: number
  /**
   * When it isn't blank, offset and limit have no effect.
   */
  pattern?: string
  regex?: boolean
  contextLines?: number
  maxMatches?: number
}

const ExtendedReadSchema = {
  type: 'object',
  required: ['path'],
  properties: {
    path: { type: 'string', description: '文件路径' },
    offset: { type: 'number', description: '起始行号（1-based），无 pattern 时生效' },
    limit: { type: 'number', description: '读取行数，无 pattern 时生效' },
    pattern: {
      type: 'string',
      description:
        '搜索关键字（字符串或正则）。传入后自动定位所有匹配行并按 contextLines 提取上下文，替代 grep+read 两次调用',
    },
    regex: { type: 'boolean', description: '是否将 pattern 当作正则表达式（默认 false，字面匹配）' },
    contextLines: {
      type: 'number',
      minimum: 0,
      maximum: MAX_PATTERN_NUMBER,
      description: 'pattern 匹配的上下文行数（前后各 N 行），默认 15，最大 100',
    },
    maxMatches: {
      type: 'number',
      minimum: 1,
      maximum: MAX_PATTERN_NUMBER,
      description: 'pattern 最大匹配数（防止结果过大），默认 20，最大 100',
    },
  },
}

/**
 * Repeats limits that are set elsewhere as numbers: the lines and bytes of an excerpt, and the
 * defaults and maximum of a pattern search. A change there has to be made in this text too, since
 * models plan their calls by it.
 */
const DESCRIPTION = `读取文本文件的内容。一次最多返回 2000 行或 50 KB，更长的文件用 offset 和 limit 继续读取。

使用策略（按优先级）：
1. 目标位置已知（关键字/函数名/符号名）→ 优先传 pattern 参数直接定位，一次调用替代 grep+read 两次调用。
2. 需要读整个文件结构（小于 300 行）→ 不传 pattern，读全文。
3. 只需读特定行段（已知行号） → 用 offset + limit。
4. 不确定要看哪段但只想扫描概览 → 先用 pattern 找关键点，再决定是否读完整片段。

禁止行为：无 pattern 反复读同一文件不同 offset 片段（累计等价于全文读取），应改为一次全文或一次 pattern。

图片文件说明：read 只返回图片路径和元数据，不向父模型传递 base64。需要识别、描述或提取图片内容时，调用 media_analysis。

扩展参数（pattern 模式）：传入 pattern 后会自动定位所有匹配行并按 contextLines 提取上下文。参数：pattern（字符串/正则）、regex（默认 false）、contextLines（默认 15，最大 100）、maxMatches（默认 20，最大 100）。`

/** Relative paths start from the folder. */
export function createReadTool(workspaceDir: string): AgentTool<ReadParams> {
  return {
    name: 'read',
    label: 'Read',
    description: DESCRIPTION,
    parameters: ExtendedReadSchema,
    prepareArguments: prepareReadArguments,
    async execute(_toolCallId, params, signal) {
      const resolvedPath = resolveWorkspacePath(params.path, workspaceDir)
      // Only the test trims. The search gets the pattern as written, since spaces at its ends may
      // be part of what is sought.
      if (params.pattern?.trim()) return readMatches(resolvedPath, params, params.pattern, signal)

      await using file = await openExistingFile(resolvedPath)
      if (!file) return createFailedResult(`[文件不存在: ${params.path}]`, 'file not found')
      // Comes after opening, so an image that is missing or out of bounds is refused like any
      // other file. The name decides here; readExcerpt looks at the content for images under other
      // names.
      return isImageFilePath(params.path)
        ? await describeImage(file, params.path)
        : await readExcerpt(file, params, signal)
    },
  }
}

/** Models write numbers and truth values as texts at times. */
function prepareReadArguments(args: unknown): ReadParams {
  const params = normalizeToolParams(args)
  // Any text but "true", in whatever case, turns it off. Left as it is, even "false" would be a
  // truthy value.
  if (typeof params?.regex === 'string') params.regex = params.regex.toLowerCase() === 'true'
  for (const name of ['contextLines', 'maxMatches']) {
    const value = params?.[name]
    // A text that isn't a number stays as it is rather than becoming NaN.
    if (typeof value === 'string' && Number.isFinite(Number(value))) params[name] = Number(value)
  }
  return params as ReadParams
}

async function readMatches(
  resolvedPath: string,
  { regex, contextLines = DEFAULT_CONTEXT_LINES, maxMatches = DEFAULT_MATCHES }: ReadParams,
  pattern: string,
  signal?: AbortSignal,
): Promise<ToolResult> {
  // Cuts off fractions and keeps the value between the least and 100: 500 gives 100, 2.9 gives 2,
  // and -3 gives 0 for context lines but 1 for matches.
  const limit = (value: number, least: number) =>
    Math.min(Math.max(Math.trunc(value), least), MAX_PATTERN_NUMBER)
  const query = {
    pattern,
    regex: regex === true,
    contextLines: limit(contextLines, 0),
    maxMatches: limit(maxMatches, 1),
  }
  // Errors in this mode, such as a refused path, become a failed result. Without a pattern the
  // same errors are thrown out of execute.
  try {
    await using file = await openExistingFile(resolvedPath)
    if (file) return await executeReadWithPattern(file, resolvedPath, query, signal)
    const text = `[文件不存在: ${resolvedPath}]`
    return { content: [{ type: 'text', text }], details: { success: false, error: 'file not found' } }
  } catch (error) {
    // Keeps a cancel from being answered as a failed search.
    signal?.throwIfAborted()
    const message = getErrorMessage(error)
    return createFailedResult(`❌ read (pattern 模式) 失败: ${message}`, message)
  }
}

/** Nothing when there is no such file. */
async function openExistingFile(resolvedPath: string): Promise<FileHandle | undefined> {
  try {
    return await openAllowedFile(resolvedPath)
  } catch (error) {
    // Only a missing file becomes undefined. A refusal by the path check or missing rights must
    // stay errors, or they would be reported as a file that doesn't exist. The caller owns the
    // handle and closes it by way of "await using", which accepts undefined as well.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

function isImageFilePath(filePath: string): boolean {
  return IMAGE_READ_EXTENSIONS.includes(path.extname(filePath).toLowerCase())
}

async function describeImage(file: FileHandle, imagePath: string): Promise<ToolResult> {
  // Only the size is asked for; the content of the image is never read.
  const { size } = await file.stat()
  const text = `[图片文件已识别，read 不传递图片内容。请调用 media_analysis 分析: ${imagePath}]`
  const details = { success: true, imagePath, size, requiresMediaAnalysis: true }
  return { content: [{ type: 'text', text }], details }
}
