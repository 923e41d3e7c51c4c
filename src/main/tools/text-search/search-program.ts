import { spawn } from 'node:child_process'
import { expandFilePattern } from './file-pattern.ts'
import type { SearchHit, SearchOutcome, SearchRequest } from './search-request.ts'
import { createTextPatternMatcher } from './text-pattern.ts'

const LINE_FEED = 0x0a
const MAX_ERROR_TEXT = 4000

/**
 * Lets a program find the lines. Each is tested again here, so that all engines agree on what a pattern means. Answers
 * nothing when the program can't be started.
 */
export function searchWithProgram(
  program: 'rg' | 'grep',
  request: SearchRequest,
  signal?: AbortSignal,
): Promise<SearchOutcome | undefined> {
  const args = program === 'rg' ? buildRipgrepArgs(request) : buildGrepArgs(request)
  const matcher = createTextPatternMatcher(request)
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], signal, windowsHide: true })
  const { promise, resolve, reject } = Promise.withResolvers<SearchOutcome | undefined>()

  const hits: SearchHit[] = []
  const addLine = (line: Buffer) => {
    const found = hits.length > request.maxLines ? undefined : parseLine(line.toString())
    const patterns = found ? matcher(found.text) : []
    if (!found || patterns.length === 0) return
    hits.push({ file: found.file, line: found.line, patterns })
    if (hits.length <= request.maxLines) return
    resolve({ hits: hits.slice(0, request.maxLines), isTruncated: true })
    child.kill()
  }
  let unfinished: Buffer[] = []
  child.stdout.on('data', (data: Buffer) => {
    let start = 0
    for (let end = data.indexOf(LINE_FEED); end >= 0; end = data.indexOf(LINE_FEED, start)) {
      addLine(Buffer.concat([...unfinished, data.subarray(start, end)]))
      unfinished = []
      start = end + 1
    }
    unfinished.push(data.subarray(start))
  })
  let errorText = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    errorText = (errorText + text).slice(0, MAX_ERROR_TEXT)
  })

  child.on('error', (error) => {
    if (child.pid === undefined && !signal?.aborted) resolve(undefined)
    else reject(error)
  })
  child.on('close', (code, endingSignal) => {
    // 1 says that nothing was found.
    if (code === 0 || code === 1) resolve({ hits, isTruncated: false })
    const status = `code=${code}, signal=${endingSignal ?? 'none'}`
    reject(new Error(`${program} 搜索失败(${status}): ${errorText.trim()}`))
  })
  return promise
}

/** Both programs separate the path from the rest by a NUL, since a path may hold colons and digits. */
function parseLine(line: string): { file: string; line: number; text: string } | undefined {
  const pathEnd = line.indexOf('\0')
  const numberEnd = line.indexOf(':', pathEnd)
  const number = Number(line.slice(pathEnd + 1, numberEnd))
  if (pathEnd < 0 || !(number > 0)) return undefined
  return { file: line.slice(0, pathEnd), line: number, text: line.slice(numberEnd + 1).replace(/\r$/, '') }
}

function buildRipgrepArgs({ patterns, regex, caseSensitive, ...request }: SearchRequest): string[] {
  return [
    // The user's own settings could shorten lines or add columns.
    '--no-config',
    '--line-number',
    '--no-heading',
    '--with-filename',
    '--null',
    '--color=never',
    '--binary',
    ...(regex ? [] : ['--fixed-strings']),
    ...(caseSensitive ? [] : ['--ignore-case']),
    // With the slash at the end the name is that of a folder, wherever it lies.
    ...request.excludeDirs.map((name) => `--glob=!${name}/`),
    ...expandFilePattern(request.filePattern).map((glob) => `--glob=${glob}`),
    ...patterns.map((pattern) => `--regexp=${pattern}`),
    '--',
    ...request.paths,
  ]
}

function buildGrepArgs({ patterns, regex, caseSensitive, ...request }: SearchRequest): string[] {
  return [
    '-rnIH',
    '--null',
    regex ? '-E' : '-F',
    ...(caseSensitive ? [] : ['-i']),
    ...request.excludeDirs.map((name) => `--exclude-dir=${name}`),
    ...expandFilePattern(request.filePattern).map((glob) => `--include=${glob}`),
    ...patterns.map((pattern) => `--regexp=${pattern}`),
    ...request.paths,
  ]
}
