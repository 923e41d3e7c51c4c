import { ApiClient } from '#renderer/client/api-client.ts'
import { toPng } from '#renderer/client/image-data.ts'
import { isImagePath } from '#renderer/components/icons/file-type.ts'
import { requestFilePreview } from '#renderer/state/page-events.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { normalizeAgentFilePath } from './agent-file-path.ts'
import { isPreviewableFile } from './previewable-file.ts'

const OPEN_FAILED = { zh: '打开失败：', en: 'Open failed: ' }

/**
 * Files that no system runs when they are opened. Agents and strangers name files in messages, so any other one is
 * only shown.
 */
const HARMLESS_FILES =
  /\.(?:mp4|mov|avi|mkv|webm|mp3|wav|flac|aac|ogg|m4a|pdf|docx?|xlsx?|pptx?|rtf|epub|csv|txt|md|zip|tar|gz|rar|7z)$/i

/** Shows the file of a link beside the conversation; does nothing when the agent may not read it. */
export async function openAgentFileLink(address: string, tabId: string): Promise<void> {
  const path = normalizeAgentFilePath(address)
  if (await isPreviewableFile(path, tabId)) requestFilePreview(path)
}

/** Opens the file in the user's own program for it, or else shows it beside the conversation. */
export async function openFileWithSystem(path: string): Promise<void> {
  try {
    if (!(await openHarmlessFile(path))) requestFilePreview(path)
  } catch (error) {
    showToast('error', OPEN_FAILED[getLanguage()] + getErrorMessage(error))
  }
}

/** A browser has no other program for images, and opens them itself. */
export async function openImage(path: string, data: string): Promise<void> {
  try {
    if (!(await openHarmlessFile(path))) await openDataUrlImage(data)
  } catch (error) {
    showToast('error', OPEN_FAILED[getLanguage()] + getErrorMessage(error))
  }
}

export async function openDataUrlImage(data: string): Promise<void> {
  const image = await (await fetch(data)).blob()
  // Any other kind of file could act in the new window as the page itself.
  const isPicture = /^image\/(?:png|jpeg|gif|webp|bmp)$/.test(image.type)
  window.open(URL.createObjectURL(isPicture ? image : await toPng(data)), '_blank', 'noopener')
}

async function openHarmlessFile(path: string): Promise<boolean> {
  return (isImagePath(path) || HARMLESS_FILES.test(path)) && (await ApiClient.openPath(path)).success
}
