/*
 * Keeps one web socket to the service, passes its messages to listeners by type and restores tab
 * subscriptions after a reconnect. Opening the socket subscribes the default tab, then the tabs
 * fetched over HTTP and those remembered in `subscribedTabIds`. A lost connection or a failed
 * fetch of tabs schedules another attempt with a growing delay. All of this shares the module's
 * variables, and `closeWebSocket` ends it together with the login.
 */
import { clearAuthToken, getAuthToken, HttpApiClient } from './http-api-client.ts'
import { resolveWebSocketUrl } from './page-address.ts'

/** The service closes a socket so when the login is used elsewhere. */
const CLOSED_FOR_GOOD = 4001
const FIRST_DELAY = 1000
const LONGEST_DELAY = 10_000

// One socket for the whole page.
let socket: WebSocket | undefined
let reconnectTimer: ReturnType<typeof setTimeout> | undefined
let attempts = 0
let mayReconnect = true
const subscribedTabIds = new Set<string>()
const webEventListeners = new Map<string, Set<(message: unknown) => void>>()

/** Opens the socket on which the service tells of events. There is none without a login. */
export function createWebSocket(): WebSocket | undefined {
  // Covers connecting (0) and open (1); a closing or closed socket is replaced.
  if (socket && socket.readyState <= WebSocket.OPEN) {
    console.log('[WebSocket] 复用现有连接/连接中实例')
    return socket
  }
  // A pending timer is dropped and its variable emptied, because `scheduleReconnect` does nothing
  // while one is set.
  clearTimeout(reconnectTimer)
  reconnectTimer = undefined
  mayReconnect = true
  const token = getAuthToken()
  if (!token) {
    console.warn('[WebSocket] 缺少登录 token，跳过连接')
    return undefined
  }
  const address = resolveWebSocketUrl('/ws')
  console.log('[WebSocket] 正在连接:', address)
  const opened = new WebSocket(`${address}?${new URLSearchParams({ token })}`)
  socket = opened
  // Handlers of a socket that has been replaced or given up must not touch the shared state, so
  // each checks this first.
  const isCurrent = () => socket === opened

  opened.onopen = () => {
    if (!isCurrent()) return
    attempts = 0
    void subscribeAllTabs(opened)
  }
  opened.onmessage = ({ data }) => {
    if (isCurrent()) receive(data)
  }
  opened.onerror = (error) => {
    if (isCurrent()) console.error('[WebSocket] 连接错误:', error)
  }
  opened.onclose = ({ code, reason }) => {
    if (!isCurrent()) return
    console.log('[WebSocket] 连接已关闭', code, reason)
    socket = undefined
    if (code !== CLOSED_FOR_GOOD) scheduleReconnect('连接关闭')
  }
  return opened
}

export function closeWebSocket(): void {
  mayReconnect = false
  clearTimeout(reconnectTimer)
  reconnectTimer = undefined
  subscribedTabIds.clear()
  const closing = socket
  // Cleared before closing, so that `onclose` finds its socket no longer current and schedules no
  // reconnect.
  socket = undefined
  closing?.close()
  clearAuthToken()
}

/** Events of the tab arrive from now on, also after the socket was opened anew. */
export function subscribeTab(tabId: string): void {
  if (subscribedTabIds.has(tabId)) return
  subscribedTabIds.add(tabId)
  // Sends nothing while the socket isn't open; the remembered id is then sent by
  // `subscribeAllTabs` once it opens.
  sendSubscription(tabId)
}

/** The listener gets whole messages: the event's fields beside `type`. */
export function registerWebEvent(type: string, listener: (message: unknown) => void): () => void {
  const listeners = webEventListeners.get(type) ?? new Set()
  webEventListeners.set(type, listeners.add(listener))
  return () => {
    listeners.delete(listener)
    // The identity check matters when an unsubscriber runs twice: by then a newer set may be
    // registered for the type, and it must stay.
    if (listeners.size === 0 && webEventListeners.get(type) === listeners) webEventListeners.delete(type)
  }
}

function sendSubscription(tabId: string): void {
  if (!tabId || socket?.readyState !== WebSocket.OPEN) return
  socket.send(JSON.stringify({ type: 'subscribe', tabId }))
}

async function subscribeAllTabs(opened: WebSocket): Promise<void> {
  console.log('[WebSocket] 连接已建立，订阅所有 Tab')
  subscribedTabIds.add('default')
  sendSubscription('default')
  try {
    const tabs = await HttpApiClient.getTabs()
    // The socket may have closed or been replaced while the tabs were being fetched; the newer one
    // makes its own round.
    if (socket !== opened || opened.readyState !== WebSocket.OPEN) {
      console.log('[WebSocket] 拉取 Tab 后连接已关闭，跳过本轮订阅')
      return
    }
    for (const { id } of tabs) subscribedTabIds.add(id)
    for (const tabId of subscribedTabIds) if (tabId !== 'default') sendSubscription(tabId)
  } catch (error) {
    console.error('[WebSocket] 批量订阅 Tab 失败:', error)
    // The socket may well be open still, in which case the timer repeats the subscriptions without
    // connecting again.
    scheduleReconnect('批量订阅失败')
  }
}

function receive(text: string): void {
  let message: { type: string }
  try {
    message = JSON.parse(text)
  } catch (error) {
    console.error('WebSocket 消息解析失败:', error)
    return
  }
  if (message.type === 'pong') return
  const listeners = webEventListeners.get(message.type)
  if (!listeners) console.warn('[WebSocket] 没有监听器订阅事件: ', message.type)
  // Iterates over a copy, so listeners may unsubscribe or register others while the message is
  // delivered.
  for (const listener of [...(listeners ?? [])]) listener(message)
}

function scheduleReconnect(reason: string): void {
  if (!mayReconnect || !getAuthToken() || reconnectTimer !== undefined) return
  // Doubles from 1000 ms: 2000, 4000, 8000, then 16000 is capped at 10000. A successful opening
  // sets `attempts` back to 0.
  const delay = Math.min(FIRST_DELAY * 2 ** attempts, LONGEST_DELAY)
  attempts += 1
  console.log(`[WebSocket] ${reason}，${delay}ms 后重连`)
  reconnectTimer = setTimeout(() => {
    reconnectTimer = undefined
    // Only the subscriptions are missing when it is still open.
    if (socket?.readyState === WebSocket.OPEN) void subscribeAllTabs(socket)
    else createWebSocket()
  }, delay)
}
