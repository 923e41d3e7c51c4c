/*
 * Reduces a user message to the text that was typed, by passing it through a chain of strippers,
 * and falls back to a count of attachments when nothing remains. The reference extractors return
 * both the remaining text and the entries they took out, so one pass serves the text and the
 * counts.
 */
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { Language } from '#renderer/text/language.ts'
import { stripAgentMarkers } from '#shared/utils/agent-markers.ts'
import { extractReferenceFiles, extractReferenceImages } from '../message/attachment-references.ts'
import { stripSystemHints } from '../message/displayed-text.ts'

/** Nobody reads more of a long message in a preview. */
const READ_LENGTH = 10_000

/** What the user asked, or what was attached when there was no text. */
export function buildAnchorPreview(message: ChatMessage, language: Language): string {
  // Cut before anything is searched, which bounds the work for a huge message. References beyond
  // the cut are not counted.
  const images = extractReferenceImages(stripSystemHints(message.content.slice(0, READ_LENGTH)))
  const files = extractReferenceFiles(images.text)
  const text = stripAgentMarkers(files.text)
  return (
    text ||
    describeAttachmentOnlyPrompt(
      message.uploadedImages?.length || images.entries.length,
      message.uploadedFiles?.length || files.entries.length,
      language,
    )
  )
}

function describeAttachmentOnlyPrompt(imageCount: number, fileCount: number, language: Language): string {
  const [images, files, separator, empty] =
    language === 'zh'
      ? [`图片附件 ${imageCount} 个`, `文件附件 ${fileCount} 个`, '，', '空白提示词']
      : [`${imageCount} image attachment(s)`, `${fileCount} file attachment(s)`, ', ', 'Empty prompt']
  // A count of 0 yields false and is filtered out. One image and two files give "1 image
  // attachment(s), 2 file attachment(s)"; two zeros join to an empty string, and the phrase for an
  // empty prompt takes its place.
  return [imageCount > 0 && images, fileCount > 0 && files].filter(Boolean).join(separator) || empty
}
