import type { NoInput, Operation, Result } from './operation.ts'

/** The user closed the system's dialog without a choice. */
export interface Canceled {
  success: false
  canceled: true
  error?: undefined
}

export interface UploadedFile {
  /** The name under which it is stored, as `name`. */
  id: string
  path: string
  name: string
  size: number
}

/** Images and files cross as data URLs. */
export interface FileOperations {
  /** `userSelected` paths may lie outside the tab's folders. */
  'image:read': Operation<{ path: string; userSelected?: boolean; tabId?: string }, Result<{ data: string }>>
  'image:save-as': Operation<{ imageData: string; fileName?: string }, Result | Canceled>
  'image:copy': Operation<{ imageData: string }, Result>

  'shell:open-path': Operation<
    { filePath: string },
    Result<{ resolvedPath: string }> & { resolvedPath?: string }
  >
  'shell:show-item-in-folder': Operation<{ filePath: string }, Result>

  'dialog:select-folder': Operation<NoInput, Result<{ path: string }> | Canceled>
  'dialog:save-file': Operation<{ defaultName?: string }, Result<{ path: string }> | Canceled>
  'dialog:open-zip': Operation<NoInput, Result<{ path: string }> | Canceled>

  'image:upload': Operation<
    { name: string; dataUrl: string; size: number },
    Result<{ image: UploadedFile & { dataUrl: string } }>
  >
  'file:upload': Operation<
    { name: string; dataUrl: string; size: number; type: string },
    Result<{ file: UploadedFile & { type: string } }>
  >
  /** Only what was uploaded can be deleted. */
  'file:delete-temp': Operation<{ path: string }, Result>
}
