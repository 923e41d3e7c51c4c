import type { RecentFileAction, RecentFileRecord } from '#types/config.ts'
import type { Operation, Result } from './operation.ts'

export interface FolderEntry {
  name: string
  path: string
  isDirectory: boolean
  size: number
  modifiedTime: number
}

export interface FilePreview {
  /** Text, or the data URL of an image. */
  content: string
  /** The whole file's, in bytes. */
  size: number
  truncated: boolean
  mimeType: string
  fileName: string
  modifiedTime: number
  isImage?: true
  /** Neither text nor an image: `content` is empty. */
  isBinary?: true
}

/** Paths must lie in the folders that the tab may use. */
export interface FileDrawerOperations {
  'file-drawer:get-bound-folder': Operation<{ tabId: string }, Result<{ boundFolder: string | null }>>
  'file-drawer:set-bound-folder': Operation<
    { tabId: string; boundFolder: string | null },
    Result<{ boundFolder: string | null }>
  >

  'file-drawer:read-dir': Operation<{ dirPath: string; tabId: string }, Result<{ items: FolderEntry[] }>>
  'file-drawer:check-file': Operation<
    { filePath: string; tabId: string },
    Result<{ isFile: boolean }> & { allowed: boolean }
  >
  'file-drawer:read-file': Operation<
    { filePath: string; maxSize?: number; tabId: string },
    Result<FilePreview>
  >
  'file-drawer:rename': Operation<
    { oldPath: string; newName: string; tabId: string },
    Result<{ newPath: string }>
  >
  'file-drawer:copy': Operation<{ filePath: string; tabId: string }, Result<{ newPath: string }>>
  'file-drawer:delete': Operation<{ filePath: string; tabId: string }, Result>
  'file-drawer:save-file': Operation<{ filePath: string; content: string; tabId: string }, Result>

  'file-drawer:get-recent-files': Operation<{ tabId: string }, Result & { files: RecentFileRecord[] }>
  /** Skipped when the path names no file that the drawer may show. */
  'file-drawer:add-recent-file': Operation<
    { tabId: string; filePath: string; action?: RecentFileAction },
    Result<{ skipped?: true }>
  >
  'file-drawer:delete-recent-file': Operation<{ id: number }, Result>
  'file-drawer:clear-recent-files': Operation<{ tabId: string }, Result>
}
