/*
 * Saves an image through a download link and copies one through the browser's clipboard, answering
 * with a `success` record.
 */
import { toPng } from '#renderer/client/image-data.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'

export async function saveImageAs(imageData: string, fileName?: string) {
  const link = document.createElement('a')
  link.href = imageData
  link.download = fileName || 'image.png'
  link.click()
  // Means that the download was started; the page isn't told how it ends.
  return { success: true }
}

export async function copyImage(imageData: string) {
  // Browsers leave out `navigator.clipboard` on insecure pages, hence the optional access.
  if (!navigator.clipboard?.write) return { success: false, error: '浏览器不支持复制图片' }
  try {
    // The browser wants the write to begin while the user's press still counts.
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': toPng(imageData) })])
    return { success: true }
  } catch (error) {
    return { success: false, error: getErrorMessage(error) }
  }
}
