/** One turn of the conversation, marked beside it. */
export interface ConversationAnchor {
  /** The id of the turn's user message. */
  id: string
  /** Counts the user messages of the loaded conversation, from 1. */
  order: number
  roundN?: number
  preview: string
}
