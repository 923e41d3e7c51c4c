/** What parts of the page that don't know each other tell through the window. */
interface PageEvents {
  /** The composer attaches the file and names it in the text. */
  'korvane:add-file-reference': { filePath: string; fileName: string }
  /** The composer writes the text at its caret. */
  'korvane:insert-message-input': { text: string }
  /** The chat window shows the file beside the conversation. */
  'korvane:open-recent-file': { filePath: string }
  /** Tooltips and the conversation's scrolling rest while a context menu is open. */
  'korvane:file-context-menu-state': { open: boolean }
  'korvane:model-profiles-updated': undefined
  'korvane:image-tool-profiles-updated': undefined
  'korvane:video-tool-profiles-updated': undefined
  'korvane-lang-change': undefined
}

type Detail<Name extends keyof PageEvents> = PageEvents[Name] extends undefined
  ? []
  : [detail: PageEvents[Name]]

export function sendPageEvent<Name extends keyof PageEvents>(name: Name, ...[detail]: Detail<Name>): void {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}

/** Answers the function that ends the subscription. */
export function onPageEvent<Name extends keyof PageEvents>(
  name: Name,
  listener: (detail: PageEvents[Name]) => void,
): () => void {
  const tell = (event: Event) => listener((event as CustomEvent<PageEvents[Name]>).detail)
  window.addEventListener(name, tell)
  return () => window.removeEventListener(name, tell)
}

export function requestMessageInputInsert(text: string): void {
  sendPageEvent('korvane:insert-message-input', { text })
}

export function requestFilePreview(filePath: string): void {
  sendPageEvent('korvane:open-recent-file', { filePath })
}
