export const MAX_TAB_TITLE_LENGTH = 16

let segmenter: Intl.Segmenter | undefined

/** Characters as a reader counts them: an emoji of several code points is one. */
export function splitTabTitleGraphemes(text: string): string[] {
  if (!Intl.Segmenter) return [...text]
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  return Array.from(segmenter.segment(text), ({ segment }) => segment)
}

export function getTabTitleLength(text: string): number {
  return splitTabTitleGraphemes(text).length
}

export function truncateTabTitle(text: string, maximum = MAX_TAB_TITLE_LENGTH): string {
  return splitTabTitleGraphemes(text).slice(0, maximum).join('')
}

/** Cutting a text that an input method still composes would break its input. */
export function applyTabTitleInput(text: string, isComposing: boolean): string {
  return isComposing ? text : truncateTabTitle(text)
}

export function normalizeTabTitle(text: string): string {
  return truncateTabTitle(text.trim())
}

export type TabTitleCheck = { success: true; title: string } | { success: false; error: string }

export function validateTabTitle(value: unknown): TabTitleCheck {
  const title = typeof value === 'string' ? value.trim() : ''
  if (!title) return { success: false, error: '名称不能为空' }
  if (getTabTitleLength(title) > MAX_TAB_TITLE_LENGTH) {
    return { success: false, error: '名称不能超过 16 个字符' }
  }
  return { success: true, title }
}

/** The tab name in a chat command: as typed, or between the two `#` that the agent picker puts around it. */
export function resolveTabReferenceName(input: string | null | undefined): string | null {
  const typed = input?.trim() ?? ''
  const name = /^#([\s\S]+)#$/.exec(typed)?.[1] ?? typed
  return name.trim() || null
}
