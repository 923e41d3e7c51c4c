import type { ChatConnector } from './chat-connector.ts'

/** The chat connectors, by id and in the order of their registration. */
export class ConnectorManager {
  readonly #connectors = new Map<string, ChatConnector>()

  /** Takes the place of an earlier connector with the same id. */
  registerConnector(connector: ChatConnector): void {
    this.#connectors.set(connector.id, connector)
  }

  getConnector(connectorId: string): ChatConnector | null {
    return this.#connectors.get(connectorId) ?? null
  }

  getAllConnectors(): ChatConnector[] {
    return [...this.#connectors.values()]
  }

  /** Leaves a connector that isn't enabled as it is. */
  async startConnector(connectorId: string): Promise<void> {
    const connector = this.#require(connectorId)
    const settings = await connector.config.load()
    if (!settings) throw new Error('配置不存在')
    if (!settings.enabled) return
    if (!connector.config.validate(settings)) throw new Error('配置无效')
    await connector.initialize(settings)
    await connector.start()
  }

  async sendOutgoingMessage(
    connectorId: string,
    conversationId: string,
    content: string,
    replyToMessageId?: string,
  ): Promise<void> {
    const { outbound } = this.#require(connectorId)
    await outbound.sendMessage({ conversationId, content, replyToMessageId })
  }

  #require(connectorId: string): ChatConnector {
    const connector = this.#connectors.get(connectorId)
    if (!connector) throw new Error(`连接器不存在: ${connectorId}`)
    return connector
  }
}
