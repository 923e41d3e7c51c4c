import { ApiClient } from '#renderer/client/api-client.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { ComposerFile, ComposerImage, SendOptions } from '#renderer/state/composer-attachment.ts'
import { cancelRunningMessages } from '#renderer/state/conversation/message-list.ts'
import { isUrlOnDomain, KORVANE_GATEWAY_HOST } from '#shared/config/endpoints.ts'
import { generateUserMessageId } from '#shared/utils/identifiers.ts'
import type { WorkbenchStore } from './workbench-store.ts'

/** Sends what the user wrote to the agent that is shown. `openModelSettings` when there is no model to answer it. */
export async function sendChatMessage(
  store: WorkbenchStore,
  openModelSettings: () => void,
  content: string,
  images: ComposerImage[] = [],
  files: ComposerFile[] = [],
  options: SendOptions = {},
): Promise<void> {
  // The user may look at another tab before the answer is complete.
  const { activeTabId: tabId, isModelConfigured } = store.getState()
  if (content.trim().toLowerCase() !== '/new') store.setCleared(tabId, false)
  if (!isModelConfigured) {
    openModelSettings()
    return
  }

  const paths = [...images, ...files].flatMap(({ path }) => path || [])
  for (const path of paths) ApiClient.addRecentFile(tabId, path, 'write').catch(console.error)
  // The host shows what joins a running answer in that answer.
  const userMessageId = options.isSupplementary ? undefined : generateUserMessageId()
  if (userMessageId) {
    const message: ChatMessage = {
      id: userMessageId,
      role: 'user',
      content,
      timestamp: Date.now(),
      uploadedImages: images,
      uploadedFiles: files,
    }
    store.changeMessages(tabId, (messages) => [...messages, message])
  }
  store.changeTab(tabId, () => ({ isLoading: true }))

  try {
    const text = nameAttachments(content, images, files)
    await ApiClient.sendMessage(text, tabId, undefined, { ...options, userMessageId, attachmentPaths: paths })
  } catch (error) {
    store.changeTab(tabId, () => ({ isLoading: false }))
    const reason = hideForeignUrls(error instanceof Error ? error.message : '发送消息失败，请重试')
    const isModelMissing = reason.includes('模型未配置') || reason.includes('API Key')
    const notice = isModelMissing ? `⚠️ ${reason}\n\n请点击右上角设置图标配置 AI 模型。` : `❌ ${reason}`
    store.changeMessages(tabId, (messages) => [...messages, createSystemMessage(notice)])
    if (isModelMissing) openModelSettings()
  }
}

/** The agent finds the files by their paths. */
function nameAttachments(content: string, images: ComposerImage[], files: ComposerFile[]): string {
  const list = (label: string, attachments: { path: string }[]) =>
    attachments.map(({ path }, index) => `[${label}${index + 1}]: ${path}`).join('\n')
  const references = [list('参考文件', files), list('参考图', images)].filter(Boolean)
  return [...references, content].join('\n\n')
}

/** Users needn't learn which services the hosted gateway calls. */
function hideForeignUrls(text: string): string {
  return text.replace(/https?:\/\/[^\s,"'<>)]+/gi, (url) =>
    isUrlOnDomain(url, KORVANE_GATEWAY_HOST) ? url : '[hidden]',
  )
}

/** A notice of the page's own in a conversation. */
export function createSystemMessage(content: string): ChatMessage {
  const timestamp = Date.now()
  return { id: `${timestamp}`, role: 'system', content, timestamp }
}

export async function stopChatGeneration(store: WorkbenchStore): Promise<void> {
  const { activeTabId: tabId } = store.getState()
  store.changeTab(tabId, () => ({ isLoading: false }))
  store.changeMessages(tabId, cancelRunningMessages)
  await ApiClient.stopGeneration(tabId).catch((error) => console.error('[App] 停止生成失败:', error))
}
