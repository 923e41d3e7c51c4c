import { fetchResponse } from './http-api-client.ts'

/** Fetched by the page, since a plain link can't carry the login. */
export async function downloadFile(path: string, fileName: string): Promise<void> {
  const content = await (await fetchResponse(path)).blob()
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = fileName
  link.click()
  // The browser reads it after the press.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
