import { ApiClient } from '#renderer/client/api-client.ts'
import { getMediaKey } from './media-caches.ts'

const FILE_CHECK_CACHE_MS = 30_000

/** By tab and path; the oldest first. */
const checks = new Map<string, { expiresAt: number; answer: Promise<boolean> }>()

/** What `isPreviewableFile` has answered lately: a conversation asks for many files again and again. */
export function checkPreviewableFile(path: string, tabId: string): Promise<boolean> {
  const now = Date.now()
  for (const [key, { expiresAt }] of checks) {
    if (expiresAt > now) break
    checks.delete(key)
  }
  const key = getMediaKey(tabId, path)
  const known = checks.get(key)
  if (known) return known.answer
  const answer = isPreviewableFile(path, tabId)
  checks.set(key, { expiresAt: now + FILE_CHECK_CACHE_MS, answer })
  return answer
}

/** Whether the file exists and the agent of the tab may read it. */
export async function isPreviewableFile(path: string, tabId: string): Promise<boolean> {
  try {
    const answer = await ApiClient.fileDrawerCheckFile(path, tabId)
    return answer.success && answer.allowed && answer.isFile !== false
  } catch (error) {
    console.error('A file was not checked:', error)
    return false
  }
}
