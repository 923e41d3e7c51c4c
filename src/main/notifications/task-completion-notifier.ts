/** What the gateway asks of the notices about finished runs. Still to be built. */
export interface TaskCompletionNotifier {
  getUnreadTaskCompletionTabIds(): string[]
  acknowledgeTaskCompletionUnread(tabId: string): boolean
  getPendingOpenTab(): { tabId: string } | undefined
  acknowledgeOpenTab(tabId: string): boolean
}
