import { ApiClient } from '#renderer/client/api-client.ts'
import { requestFilePreview } from '#renderer/state/page-events.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { normalizeAgentFilePath } from './agent-file-path.ts'

/** Shows the file of a link beside the conversation; does nothing when the agent may not read it. */
export async function openAgentFileLink(address: string, tabId: string): Promise<void> {
  const path = normalizeAgentFilePath(address)
  try {
    const answer = await ApiClient.fileDrawerCheckFile(path, tabId)
    if (answer.success && answer.allowed && answer.isFile !== false) requestFilePreview(path)
  } catch (error) {
    console.error('The file of a link was not checked:', error)
  }
}

const TEXTS = {
  zh: { openFailed: '打开失败：' },
  en: { openFailed: 'Open failed: ' },
}

/** Opens a file of the conversation in the user's own program for it, or else beside the conversation. */
export async function openFileWithSystem(path: string): Promise<void> {
  try {
    if (!(await ApiClient.openPath(path)).success) requestFilePreview(path)
  } catch (error) {
    showToast('error', TEXTS[getLanguage()].openFailed + getErrorMessage(error))
  }
}
