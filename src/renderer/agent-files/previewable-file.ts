import { ApiClient } from '#renderer/client/api-client.ts'

const FILE_CHECK_CACHE_MS = 30_000

/** By tab and path; the oldest first. */
const checks = new Map<string, { expiresAt: number; answer: Promise<boolean> }>()

/** Whether the file exists and the agent of the tab may read it. */
export function checkPreviewableFile(path: string, tabId: string): Promise<boolean> {
  const now = Date.now()
  for (const [key, { expiresAt }] of checks) {
    if (expiresAt > now) break
    checks.delete(key)
  }
  const key = `${tabId}\0${path}`
  const known = checks.get(key)
  if (known) return known.answer
  const answer = askHost(path, tabId)
  checks.set(key, { expiresAt: now + FILE_CHECK_CACHE_MS, answer })
  return answer
}

async function askHost(path: string, tabId: string): Promise<boolean> {
  try {
    const answer = await ApiClient.fileDrawerCheckFile(path, tabId)
    return answer.success && answer.allowed && answer.isFile !== false
  } catch {
    return false
  }
}
