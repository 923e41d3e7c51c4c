/*
 * Hands an image to `ApiClient` for saving or copying and turns the answer into a toast in the
 * page's language. The image may still be a promise: it is awaited inside the `try`, so failing to
 * produce it is reported like a failed save or copy.
 */
import { ApiClient } from '#renderer/client/api-client.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'

const TEXTS = {
  zh: {
    saveFailed: '另存为失败：',
    imageCopied: '图片已复制',
    copyFailed: '复制图片失败：',
    unknownError: '未知错误',
  },
  en: {
    saveFailed: 'Save failed: ',
    imageCopied: 'Image copied',
    copyFailed: 'Copy image failed: ',
    unknownError: 'Unknown error',
  },
}

// Both take an image as a `data:` address, and tell the user how it ended.

export async function saveImage(image: string | Promise<string>, fileName?: string): Promise<void> {
  const texts = TEXTS[getLanguage()]
  try {
    const answer = await ApiClient.saveImageAs(await image, fileName)
    // Closing the dialog is no failure, so it stays silent like a success. The `in` check comes
    // first because not every kind of answer has `canceled`.
    if (answer.success || ('canceled' in answer && answer.canceled)) return
    showToast('error', texts.saveFailed + (answer.error || texts.unknownError))
  } catch (error) {
    showToast('error', texts.saveFailed + getErrorMessage(error))
  }
}

export async function copyImage(image: string | Promise<string>): Promise<void> {
  const texts = TEXTS[getLanguage()]
  try {
    const answer = await ApiClient.copyImage(await image)
    if (answer.success) showToast('success', texts.imageCopied)
    else showToast('error', texts.copyFailed + (answer.error || texts.unknownError))
  } catch (error) {
    showToast('error', texts.copyFailed + getErrorMessage(error))
  }
}
