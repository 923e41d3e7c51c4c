export type ShortcutRuntime = 'desktop' | 'web'
export type ShortcutOs = 'macos' | 'windows' | 'linux' | 'unknown'

/** The part of the page in which a binding applies: an element marked `data-shortcut-scope`. `app` is everywhere. */
export type ShortcutScopeName =
  | 'app'
  | 'sidebar'
  | 'chat'
  | 'conversation'
  | 'composer'
  | 'rightPanel'
  | 'fileTree'
  | 'filePreview'
  | 'fileEditor'
  | 'knowledgeBase'
  | 'modal'
  | 'commandPalette'

/** What decides which binding a key runs. */
export interface ShortcutContext {
  runtime: ShortcutRuntime
  os: ShortcutOs
  /** The `data-shortcut-owner` around the focus. */
  focusOwner: string | null
  /** The scopes around the focus, innermost first. */
  focusPath: readonly string[]
  activePanel: 'files' | 'knowledge' | null
  inputFocus: boolean
  editorFocus: boolean
  filePreviewFocus: boolean
  sidebarFocus: boolean
  suggestionVisible: boolean
  searchVisible: boolean
  activeSearch: string | null
  commandPaletteVisible: boolean
  shortcutCaptureActive: boolean
  agentSlotHintsVisible: boolean
  confirmDialogVisible: boolean
  isComposing: boolean
  isGenerating: boolean
  currentAgentLocked: boolean
}

/** What parts of the page may set. */
export type ShortcutContextValues = Partial<Omit<ShortcutContext, 'runtime' | 'os'>>
