/** What `agent.json` says of a package. */
export interface AgentPackageManifest {
  version: 1
  type: 'korvane-agent'
  name: string
  workPrompt: string
  skills: string[]
  includeMemory: boolean
  includeHistory: boolean
  /** Packages of older versions hold the history as one file. */
  historyFormat?: 'sharded'
  includeProjectDirectory: boolean
  projectDirectoryName?: string
  /** On the machine that made the package. The history names it. */
  projectDirectoryOriginalPath?: string
  exportedAt: number
}

/** Whoever needs these folders makes them anew. */
export const LEFT_OUT_FOLDERS: readonly string[] = ['node_modules', '__pycache__', '.git']

/** A list of more takes minutes to read and gigabytes of memory. */
export const MAX_PACKAGE_FILES = 100_000

/** In UTF-16 units. */
const MAX_SEGMENT_LENGTH = 120

export function replaceReservedCharacters(name: string): string {
  return name.trim().replace(/[/\\:*?"<>|]/g, '_')
}

/** Makes a name fit to be one part of a path, on any system. */
export function sanitizePathSegment(name: string, fallback: string): string {
  return replaceReservedCharacters(name).replace(/^\.+$/, '').slice(0, MAX_SEGMENT_LENGTH) || fallback
}
