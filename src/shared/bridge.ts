import type {
  BRIDGE_CALLS,
  BRIDGE_EVENTS,
  BridgeFunction,
  ChannelListener,
  ExportOptions,
  HostChannels,
  KorvaneBridge,
  MessageOptions,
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

/** The input of a bridge function's operation, or nothing when the operation takes none. */
export function bridgeInput(name: BridgeFunction, parameters: readonly string[], values: unknown[]): unknown {
  const given = (fields: Record<string, unknown>) =>
    Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))

  switch (name) {
    case 'skillManager':
    case 'mcpManage':
    case 'mcpStore':
    case 'scheduledTask':
    case 'saveWorkspaceSettings':
      return values[0]

    case 'connectorCreateWechat':
    case 'connectorCreateWecom':
    case 'connectorCreateFeishu':
    case 'connectorCreateDingtalk':
      return {}

    case 'sendMessage': {
      const [content, sessionId, displayContent] = values
      const options = values[3] as MessageOptions | undefined
      return given({
        content,
        sessionId,
        displayContent,
        isSupplementary: options?.isSupplementary === true,
        userMessageId: options?.userMessageId,
        attachmentPaths: options?.attachmentPaths,
      })
    }

    case 'whisperTranscribe': {
      const samples = values[0] as Float32Array
      console.log('[Whisper IPC] 发送 PCM', { samples: samples.length, bytes: samples.byteLength })
      const audioBuffer = samples.buffer.slice(samples.byteOffset, samples.byteOffset + samples.byteLength)
      return given({ audioBuffer, language: values[1] })
    }

    case 'exportAgent': {
      const options = values[2] as ExportOptions | undefined
      return given({
        tabId: values[0],
        skillNames: values[1],
        includeMemory: options?.includeMemory === true,
        includeHistory: options?.includeHistory === true,
        includeProjectDirectory: options?.includeProjectDirectory === true,
        password: options?.password || undefined,
        savePath: options?.savePath,
      })
    }

    case 'readImage':
      return given({ path: values[0], userSelected: values[1] === true, tabId: values[2] })

    case 'switchTab':
      return given({ tabId: values[0], ...(values[1] as object | undefined) })

    default:
      if (parameters.length === 0) return undefined
      return given(Object.fromEntries(parameters.map((parameter, index) => [parameter, values[index]])))
  }
}

export function createBridge(
  calls: typeof BRIDGE_CALLS,
  events: typeof BRIDGE_EVENTS,
  host: HostConnection,
): KorvaneBridge {
  const callFunctions = Object.entries(calls).map(([name, [operation, ...parameters]]) => {
    const call = (...values: unknown[]) => {
      const input = bridgeInput(name as BridgeFunction, parameters, values)
      return input === undefined ? host.invoke(operation) : host.invoke(operation, input)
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
