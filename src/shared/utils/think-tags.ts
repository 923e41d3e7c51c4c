import { protectMarkdownCode } from './markdown-code.ts'

/** The sources of the patterns that find the tags, in any letter case. */
export const OPENING_TAG = String.raw`<\s*think(?:ing)?\s*>`
export const CLOSING_TAG = String.raw`<\s*/\s*think(?:ing)?\s*>`

/** Ends at the closing tag of the same word and holds no further opening tag. */
const COMPLETE_BLOCK = String.raw`<\s*(?<word>think(?:ing)?)\s*>(?:(?!${OPENING_TAG})[\s\S])*?<\s*/\s*\k<word>\s*>`

const LEADING_THINKING = new RegExp(
  String.raw`^(?:\s*${COMPLETE_BLOCK}\s*|\s*${OPENING_TAG}[^\n]*\n?|\s*${CLOSING_TAG}\s*)+`,
  'i',
)

/** Removes the thinking in front of an answer. Once the answer has begun, later tags are part of it. */
export function stripThinkTags(text: string, { trim = true }: { trim?: boolean } = {}): string {
  const answer = text.replace(LEADING_THINKING, '')
  return trim ? answer.trim() : answer
}

const ANY_TAG = new RegExp(`${OPENING_TAG}|${CLOSING_TAG}`, 'i')
const COMPLETE_BLOCKS = new RegExp(COMPLETE_BLOCK, 'gi')
const UNCLOSED_LINES = new RegExp(String.raw`${OPENING_TAG}[^\r\n]*`, 'gi')
const CLOSING_TAGS = new RegExp(CLOSING_TAG, 'gi')

/** Removes thinking anywhere outside code, for an answer that is shown or copied. */
export function stripVisibleThinkContent(text: string): string {
  // The page asks for a growing answer in every frame.
  if (!ANY_TAG.test(text)) return text
  const { masked, restore } = protectMarkdownCode(text)
  return restore(masked.replace(COMPLETE_BLOCKS, '').replace(UNCLOSED_LINES, '').replace(CLOSING_TAGS, ''))
}
