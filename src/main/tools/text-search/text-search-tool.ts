/*
 * Offers the text search as a tool for the agent. A call resolves its paths and checks them
 * against the boundary, lets an engine find the matching lines, and then reads the files again for
 * the lines around them. Lines are turned into matches, one for each pattern, cut to the limit and
 * formatted. Errors thrown on the way become a failed result with a readable message.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import type { Boundary } from '#main/base/boundary.ts'
import { expandUserPath, startsWithTilde } from '#main/base/paths.ts'
import { createFailedResult } from '#main/tools/failed-result.ts'
import type { ToolPlugin } from '#main/tools/registry/tool-interface.ts'
import { getBoundaryForTab } from '#main/utils/path-security.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { readContexts } from './match-context.ts'
import { search } from './search.ts'
import { formatMarkdown, type TextMatch } from './search-answer.ts'
import type { SearchHit } from './search-request.ts'
import {
  DEFAULT_EXCLUDE_DIRS,
  MAX_CONTEXT_LINES,
  MAX_MATCHES,
  prepareTextSearchArguments,
  type TextSearchParams,
  TextSearchSchema,
} from './text-search-schema.ts'

const logger = createLogger('Text Search')

export const textSearchToolPlugin: ToolPlugin = {
  metadata: {
    id: 'text-search',
    name: '文本搜索',
    version: '1.0.0',
    description: '多 pattern 文本搜索，一次调用替代重复 grep+read',
    author: 'Korvane',
    category: 'file',
    tags: ['text', 'search', 'grep', 'refactor'],
  },
  create: ({ workspaceDir }) => createTextSearchTool(workspaceDir),
}

/** Relative paths start from the folder. */
export function createTextSearchTool(workspaceDir: string): AgentTool<TextSearchParams> {
  return {
    name: 'text_search',
    label: 'Text Search',
    description:
      '通用文本搜索工具。一次调用完成多 pattern 搜索 + 上下文提取 + 分组返回，用于代替反复的 grep+read 组合。适用于任何文本文件（代码、md、log、csv、conf 等）。paths 参数必填，需明确指定搜索路径（如 ["src"]），相对路径基于当前工作目录解析。',
    parameters: TextSearchSchema,
    prepareArguments: prepareTextSearchArguments,
    async execute(_toolCallId, params, signal) {
      try {
        return await searchText(workspaceDir, params, signal)
      } catch (error) {
        // A cancel can surface as different errors, depending on the step it interrupts. The
        // signal decides, so the message stays the same.
        const message = signal?.aborted ? 'text_search 被取消' : getErrorMessage(error)
        logger.error('❌ 失败:', message)
        return createFailedResult(`❌ text_search 失败: ${message}`, message)
      }
    },
  }
}

async function searchText(
  workspaceDir: string,
  params: TextSearchParams,
  signal?: AbortSignal,
): Promise<ToolResult> {
  const start = performance.now()
  signal?.throwIfAborted()
  const { patterns, regex = false, caseSensitive = true, filePattern, groupBy = 'file' } = params
  const { contextLines = 2, maxMatches = 200, excludeDirs = DEFAULT_EXCLUDE_DIRS } = params
  // The schema allows fractions, and both the request and the final cut need a whole number.
  const limit = Math.min(Math.trunc(maxMatches), MAX_MATCHES)
  if (!params.paths?.length) throw new Error('paths 参数必填，请明确指定搜索路径，如 { paths: ["src"] }')
  if (patterns.some((pattern) => pattern.includes('\n'))) {
    throw new Error('搜索逐行进行，patterns 不能包含换行，请只搜索其中一行')
  }

  const boundary = getBoundaryForTab()
  const paths = params.paths.map((target) => resolveSearchPath(target, workspaceDir))
  for (const target of paths) {
    // Comes before the test for existence, so the answer for a path outside the boundary doesn't
    // tell whether it exists.
    if (!boundary.allows(target)) throw new Error(`路径不在允许范围: ${target}`)
    if (!existsSync(target)) throw new Error(`路径不存在: ${target}`)
  }
  logger.info(`搜索 ${patterns.length} 个模式，路径: ${paths.join(', ')}`)

  // One line more tells whether there are more.
  const request = { patterns, regex, caseSensitive, paths, filePattern, excludeDirs, maxLines: limit + 1 }
  const outcome = await search(request, signal)

  const shownLines = Math.min(Math.trunc(contextLines), MAX_CONTEXT_LINES)
  const found: TextMatch[] = []
  for (const [file, hits] of Map.groupBy(outcome.hits, (hit) => hit.file)) {
    // One line can give several matches, so the limit may be passed long before the last file. The
    // remaining files needn't be read then.
    if (found.length > limit) break
    found.push(...(await describeHits(file, hits, shownLines, boundary)))
  }
  // With a limit of 1 the engine may return two lines without cutting anything itself. Two matches
  // are then more than the limit, so this counts as truncated too.
  const isTruncated = outcome.isTruncated || found.length > limit
  const matches = found.slice(0, limit)
  const durationMs = Math.round(performance.now() - start)
  logger.info(`✅ 找到 ${matches.length} 个匹配 (耗时 ${durationMs}ms)`)
  const text = formatMarkdown({ matches, patterns, groupBy, truncatedTo: isTruncated ? limit : undefined })
  return {
    content: [{ type: 'text', text }],
    details: {
      success: true,
      totalMatches: matches.length,
      totalFiles: new Set(matches.map(({ file }) => file)).size,
      truncated: isTruncated,
      durationMs,
    },
  }
}

/** One match for each pattern in each line. Overlapping search paths find the same lines several times. */
async function describeHits(
  file: string,
  hits: SearchHit[],
  contextLines: number,
  boundary: Boundary,
): Promise<TextMatch[]> {
  // The map keeps one entry for a line found twice, and the set keeps one of a pattern given
  // twice. Matches are therefore distinct within a file.
  const patternsByLine = new Map(hits.map(({ line, patterns }) => [line, new Set(patterns)]))
  const lines = [...patternsByLine.keys()]
  // A failed read doesn't end the search. If the boundary allows the file, its matches stay, with
  // a placeholder instead of the context; otherwise they are dropped.
  const contexts = await readContexts(file, lines, contextLines, boundary).catch(() => undefined)
  // A database may lie among the files. Of a file that was read, this is known already.
  if (!contexts && !boundary.allows(file)) return []
  return [...patternsByLine].flatMap(([line, patterns]) => {
    const snippet = contexts?.get(line) ?? `${line}: [无法读取上下文]   ← match`
    return [...patterns].map((pattern) => ({ file, line, pattern, snippet }))
  })
}

/**
 * An absolute target stands by itself, as `path.resolve` then ignores the folder.
 */
function resolveSearchPath(target: string, workspaceDir: string): string {
  return startsWithTilde(target) ? expandUserPath(target) : path.resolve(workspaceDir, target.trim())
}
