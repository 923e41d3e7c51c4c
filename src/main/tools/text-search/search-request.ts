import type { TextPatterns } from './text-pattern.ts'

export interface SearchRequest extends TextPatterns {
  /** Absolute paths of files and folders. */
  paths: string[]
  filePattern?: string
  /** Names of folders. */
  excludeDirs: string[]
  /** The search ends when it has found more lines. */
  maxLines: number
}

export interface SearchHit {
  file: string
  line: number
  /** Those that stand in the line. */
  patterns: string[]
}

export interface SearchOutcome {
  hits: SearchHit[]
  isTruncated: boolean
}

/** `node` is the built-in search. */
export type SearchEngine = 'rg' | 'grep' | 'node'

export interface SearchTask {
  engine: SearchEngine
  request: SearchRequest
}
