/*
 * Copies a file's path or shows the file in the system's file manager, and reports failures as
 * toasts. A copied path is confirmed, while a successful reveal stays silent.
 */
import { ApiClient } from '#renderer/client/api-client.ts'
import { copyText } from '#renderer/text/copy-text.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'

const TEXTS = {
  zh: { copied: '文件路径已复制', copyFailed: '复制文件路径失败：', unknownError: '未知错误' },
  en: { copied: 'File path copied', copyFailed: 'Copy path failed: ', unknownError: 'Unknown error' },
}

export async function copyFilePath(filePath: string): Promise<void> {
  const texts = TEXTS[getLanguage()]
  if (await copyText(filePath)) showToast('success', texts.copied)
  else showToast('error', texts.copyFailed + texts.unknownError)
}

/**
 * The first two are prefixes to which the reason is appended; `fileMissing` takes the place of a
 * reason when the answer carries none.
 */
export interface RevealTexts {
  revealRefused: string
  revealFailed: string
  fileMissing: string
}

/** Shows the file in the system's file manager. */
export async function revealFile(filePath: string, texts: RevealTexts): Promise<void> {
  try {
    const answer = await ApiClient.showItemInFolder(filePath)
    // A refusal comes back as an answer, while a failed call throws and gets the other prefix
    // below.
    if (!answer.success) showToast('error', texts.revealRefused + (answer.error || texts.fileMissing))
  } catch (error) {
    showToast('error', texts.revealFailed + getErrorMessage(error))
  }
}
