import type {
  BRIDGE_CALLS,
  BRIDGE_EVENTS,
  ChannelListener,
  HostChannels,
  KorvaneBridge,
  OwnInputs,
} from '#types/bridge.ts'

// These functions also reach the window as source text: they may use nothing from outside but each other.

/** The road between page and host on which the bridge is built. */
export interface HostConnection {
  readonly platform: string
  invoke(channel: string, ...values: unknown[]): Promise<unknown>
  /** Answers the function that ends the subscription. */
  on(event: string, listener: ChannelListener): () => void
  getPathForFile(file: File): string
}

/** The inputs of the functions that send something else than their parameters by name. */
export function createOwnInputs(): OwnInputs {
  return {
    sendMessage: (content, sessionId, displayContent, options) => ({
      content,
      sessionId,
      displayContent,
      isSupplementary: options?.isSupplementary === true,
      userMessageId: options?.userMessageId,
      attachmentPaths: options?.attachmentPaths,
    }),

    skillManager: (request) => request,
    mcpManage: (request) => request,
    mcpStore: (request) => request,
    scheduledTask: (request) => request,
    saveWorkspaceSettings: (settings) => settings,

    whisperTranscribe: (audioData, language) => {
      const { buffer, byteOffset, byteLength, length } = audioData
      console.log('[Whisper IPC] 发送 PCM', { samples: length, bytes: byteLength })
      return { audioBuffer: buffer.slice(byteOffset, byteOffset + byteLength), language }
    },

    exportAgent: (tabId, skillNames, options) => ({
      tabId,
      skillNames,
      includeMemory: options?.includeMemory === true,
      includeHistory: options?.includeHistory === true,
      includeProjectDirectory: options?.includeProjectDirectory === true,
      password: options?.password || undefined,
      savePath: options?.savePath,
    }),

    readImage: (path, userSelected, tabId) => ({ path, userSelected: userSelected === true, tabId }),
    switchTab: (tabId, options) => ({ tabId, ...options }),

    connectorCreateWechat: () => ({}),
    connectorCreateWecom: () => ({}),
    connectorCreateFeishu: () => ({}),
    connectorCreateDingtalk: () => ({}),
  }
}

export function createBridge(
  calls: typeof BRIDGE_CALLS,
  events: typeof BRIDGE_EVENTS,
  host: HostConnection,
): KorvaneBridge {
  const ownInputs = createOwnInputs() as Record<string, ((...values: unknown[]) => object) | undefined>
  const callFunctions = Object.entries(calls).map(([name, [operation, ...fields]]) => {
    const inputByName = (...values: unknown[]) =>
      Object.fromEntries(fields.map((field, index) => [field, values[index]]))
    const createInput = ownInputs[name] ?? (fields.length > 0 ? inputByName : undefined)
    const call = (...values: unknown[]) => {
      if (!createInput) return host.invoke(operation)
      const given = Object.entries(createInput(...values)).filter(([, value]) => value !== undefined)
      return host.invoke(operation, Object.fromEntries(given))
    }
    return [name, call]
  })

  const withoutPayload = ['onClearAllMessages', 'onModelConfigUpdate', 'onTasksCleared']
  const subscriptions = (group: object): object =>
    Object.freeze(
      Object.fromEntries(
        Object.entries(group).map(([name, event]) => {
          if (typeof event !== 'string') return [name, subscriptions(event)]
          const subscribe = (listener: ChannelListener) =>
            host.on(event, (payload) => (withoutPayload.includes(name) ? listener() : listener(payload)))
          return [name, subscribe]
        }),
      ),
    )

  const getPathForFile = (file: File) => {
    try {
      return host.getPathForFile(file) || ''
    } catch {
      return ''
    }
  }

  return Object.freeze({ ...Object.fromEntries(callFunctions), ...subscriptions(events), getPathForFile })
}

export function createHostChannels(host: HostConnection): HostChannels {
  const subscriptions = new Map<ChannelListener, { event: string; unsubscribe: () => void }>()
  return Object.freeze({
    platform: host.platform,
    invoke: (channel: string, ...values: unknown[]) => host.invoke(channel, ...values),
    on(event: string, listener: ChannelListener) {
      const handle: ChannelListener = (...payload) => listener(...payload)
      subscriptions.set(handle, { event, unsubscribe: host.on(event, handle) })
      return handle
    },
    removeListener(event: string, handle: ChannelListener) {
      const subscription = subscriptions.get(handle)
      if (subscription?.event !== event) return
      subscriptions.delete(handle)
      subscription.unsubscribe()
    },
  })
}
