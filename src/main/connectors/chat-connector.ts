/** One account on a chat platform. Its settings lie in the configuration database, under its id. */
export interface ChatConnector {
  /** `<platform>-<n>`, or `smart-kf` for the customer service. */
  readonly id: string
  readonly name: string
  readonly version: string
  readonly config: {
    /** The platform's settings with the `enabled` flag; none when the connector was never saved. */
    load(): Promise<ConnectorSettings | null>
    validate(settings: ConnectorSettings): boolean
  }
  readonly outbound: {
    sendMessage(message: {
      conversationId: string
      content: string
      replyToMessageId?: string
    }): Promise<void>
  }
  initialize(settings: ConnectorSettings): Promise<void>
  start(): Promise<void>
  /** Keeps a stored login only when `clearCredentials` is false. */
  stop(clearCredentials?: boolean): Promise<void>
}

export interface ConnectorSettings {
  enabled: boolean
  [field: string]: unknown
}
