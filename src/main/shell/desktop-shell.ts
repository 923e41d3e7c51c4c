/** Ends a subscription; calling it again does nothing. */
export type Unsubscribe = () => void

export interface CancelableEvent {
  preventDefault(): void
}

/** What the host needs of a desktop. The rest of the host knows only this interface. */
export interface DesktopShell {
  /** Where this application keeps files that belong to the desktop, not to the user's agents. */
  readonly applicationDataFolder: string

  /** Resolves once windows, tray and dialogs may be used. */
  whenReady(): Promise<void>
  /** False when another host of the same user runs; that host is then told through `onSecondInstance`. */
  requestSingleInstanceLock(): Promise<boolean>
  releaseSingleInstanceLock(): void
  /** A host that is ending cancels: the other one then waits for its end and takes over. */
  onSecondInstance(listener: (event: CancelableEvent) => void): Unsubscribe
  onWindowAllClosed(listener: () => void): Unsubscribe

  /** Quits, and then runs Node with these arguments in place of the ended host. */
  restart(nodeArguments: string[]): void
  /** Asks to end. Every `onBeforeQuit` listener is told first and may cancel. */
  quit(): void
  onBeforeQuit(listener: (event: CancelableEvent) => void): Unsubscribe
  /** Closes everything the shell opened and ends the process without asking. */
  exit(code: number): Promise<never>

  /** Makes a window, hidden until it is first shown. */
  createWindow(options: WindowOptions): Promise<ShellWindow>
  /** One handler for each channel; a second registration throws. The page sends what it likes: `input` is untrusted. */
  handle(channel: string, handler: (...values: unknown[]) => unknown): void
  /** All handlers are there. Whatever a page asked before has waited for this. */
  startAnswering(): void

  /** Undefined where the desktop has no tray. */
  createTray(options: TrayOptions): Promise<ShellTray | undefined>
  selectFolder(options?: { title?: string; defaultPath?: string }): Promise<string | undefined>
  selectFiles(options?: FileDialogOptions & { multiple?: boolean }): Promise<string[]>
  selectSavePath(options?: FileDialogOptions): Promise<string | undefined>
  clipboard: {
    writeText(text: string): Promise<void>
    readText(): Promise<string>
    /** Writes the image held by a PNG file. */
    writeImage(pngFile: string): Promise<void>
  }
  notify(options: { title: string; body: string; onClick?: () => void }): void
  /** Opens a file or folder with the program that the system has for it. */
  openPath(path: string): Promise<void>
  /** Opens an `http`, `https` or `mailto` address in the system's browser; refuses any other. */
  openExternal(address: string): Promise<void>
  revealInFileManager(path: string): Promise<void>
}

export interface WindowOptions {
  title: string
  width: number
  height: number
  backgroundColor: string
  icon?: string
  /** A folder with the built page (its `index.html` is shown), or the address of a development server. */
  page: { folder: string } | { developmentServer: string }
  /**
   * Runs before the page's own scripts. It finds the road to the host in the global `__korvaneHost`, which it takes
   * away from the page.
   */
  bridgeScript: string
  /**
   * What an event is about, for events that tell all there is of it. Of those that wait for a busy page, it gets only
   * the newest.
   */
  findSubject?(channel: string, payload: unknown[]): string | undefined
}

/**
 * The one window. Hiding it ends its page, showing it loads the page anew, so the page keeps in its local
 * storage what the user expects to find again.
 */
export interface ShellWindow {
  show(): Promise<void>
  hide(): Promise<void>
  focus(): Promise<void>
  minimize(): Promise<void>
  restore(): Promise<void>
  isVisible(): boolean
  isMinimized(): boolean
  isFocused(): boolean
  isDestroyed(): boolean
  destroy(): Promise<void>

  /** Runs one of the system's editing commands where the page has its focus. */
  edit(command: EditCommand): Promise<void>
  /** The content of an image that the page shows, wherever it came from. */
  readImage(address: string): Promise<Uint8Array>
  /** Pushes a one-way event; dropped when no page is there to hear it. */
  send(channel: string, ...payload: unknown[]): void

  /** The user closed the window. Unless cancelled, the window is destroyed. */
  onCloseRequested(listener: (event: CancelableEvent) => void): Unsubscribe
  onDestroyed(listener: () => void): Unsubscribe
  onPageLoaded(listener: () => void): Unsubscribe
  onPageFailed(listener: (description: string) => void): Unsubscribe
  onPageConsole(listener: (message: PageConsoleMessage) => void): Unsubscribe
}

export const EDIT_COMMANDS = ['copy', 'cut', 'paste', 'selectAll'] as const
export type EditCommand = (typeof EDIT_COMMANDS)[number]

export interface PageConsoleMessage {
  level: string
  text: string
  source: string
  line: number
}

export interface TrayOptions {
  icon: string
  tooltip: string
  menu: TrayMenuItem[]
  onClick?: () => void
}

export type TrayMenuItem = { label: string; onClick: () => void } | 'separator'

export interface ShellTray {
  destroy(): Promise<void>
}

export interface FileDialogOptions {
  title?: string
  defaultPath?: string
  filters?: { name: string; extensions: string[] }[]
}
