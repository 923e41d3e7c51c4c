/*
 * Turns the progress of a model download into one line of text, as detailed as the known fields
 * allow: megabytes and files, files alone, or a note that the download is being prepared.
 */
import type { Language } from '#renderer/text/language.ts'
import { fillText } from '#renderer/text/translate.ts'
import type { SpeechModelDownload } from '#types/operations/system-tools.ts'

const TEXTS = {
  zh: {
    bytes: '下载模型 {loaded} / {total} MB\u00a0\u00a0（{loadedFiles}/{totalFiles} 个文件）',
    files: '下载模型\u00a0\u00a0（{loadedFiles}/{totalFiles} 个文件）',
    preparing: '准备下载模型…',
  },
  en: {
    bytes: 'Downloading {loaded} / {total} MB\u00a0\u00a0({loadedFiles}/{totalFiles} files)',
    files: 'Downloading\u00a0\u00a0({loadedFiles}/{totalFiles} files)',
    preparing: 'Preparing download...',
  },
}

export function formatModelDownloadProgress(
  download: Partial<SpeechModelDownload>,
  language: Language,
): string {
  const texts = TEXTS[language]
  const { loadedBytes = 0, totalBytes, loadedFiles = 0, totalFiles = 0 } = download
  // A total of 0 is treated like a missing one. An object with neither total, such as {}, ends at
  // the preparing text.
  if (totalBytes) {
    const [loaded, total] = [toMegabytes(loadedBytes), toMegabytes(totalBytes)]
    return fillText(texts.bytes, { loaded, total, loadedFiles, totalFiles })
  }
  return totalFiles ? fillText(texts.files, { loadedFiles, totalFiles }) : texts.preparing
}

function toMegabytes(bytes: number): string {
  // Counts 1024 × 1024 bytes as one megabyte: 1572864 bytes give "1.5", and 0 gives "0.0".
  return (bytes / 1024 ** 2).toFixed(1)
}
