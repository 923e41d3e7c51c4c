import type { AssistantMessage, RuntimeModel, TranscriptMessage } from '#main/agent-loop/contract.ts'

const MAX_NAME_LENGTH = 64
const MAX_ID_LENGTH = 40

/**
 * Makes the tool calls in a request's history such as the model's service accepts. A call of a tool that a model made
 * up, or an id that comes again in a later answer, would else have every further request refused.
 */
export function acceptToolCalls(messages: TranscriptMessage[], model: RuntimeModel): TranscriptMessage[] {
  const ids = new UniqueIds()
  /** The ids under which the latest answer's calls are sent. Several calls of a restored answer may share their own. */
  const sentIds = new Map<string, string[]>()
  return messages.map((message): TranscriptMessage => {
    if (message.role === 'toolResult') {
      const toolCallId = sentIds.get(message.toolCallId)?.shift() ?? message.toolCallId
      const toolName = acceptName(message.toolName)
      const isAccepted = toolCallId === message.toolCallId && toolName === message.toolName
      return isAccepted ? message : { ...message, toolCallId, toolName }
    }
    if (message.role !== 'assistant') return message

    sentIds.clear()
    // A service takes its own ids back as they were, and some hide there what they need.
    const maxIdLength = isAnswerOf(model, message) ? Number.POSITIVE_INFINITY : MAX_ID_LENGTH
    let isAccepted = true
    const content = message.content.map((part) => {
      if (part.type !== 'toolCall') return part
      const id = ids.take(part.id, maxIdLength)
      const name = acceptName(part.name)
      sentIds.set(part.id, [...(sentIds.get(part.id) ?? []), id])
      if (id === part.id && name === part.name) return part
      isAccepted = false
      return { ...part, id, name }
    })
    return isAccepted ? message : { ...message, content }
  })
}

function isAnswerOf({ provider, api, id }: RuntimeModel, message: AssistantMessage): boolean {
  return message.provider === provider && message.api === api && message.model === id
}

function acceptName(name: string): string {
  const beginning = /^[a-zA-Z_]/.test(name) ? '' : '_'
  return (beginning + name).replace(/[^a-zA-Z0-9_-]/g, '_').slice(0, MAX_NAME_LENGTH)
}

class UniqueIds {
  /** How many ids were made of each one that is taken. */
  readonly #taken = new Map<string, number>()

  /** In the responses format the service's item id follows behind a "|". */
  take(id: string, maxLength: number): string {
    const [callId = '', ...itemId] = id.split('|')
    const wanted = callId.slice(0, maxLength)
    let unique = wanted
    while (this.#taken.has(unique)) {
      const count = this.#taken.get(wanted)! + 1
      this.#taken.set(wanted, count)
      unique = `${wanted.slice(0, MAX_ID_LENGTH - 8)}_${count}`
    }
    this.#taken.set(unique, 0)
    return [unique, ...itemId].join('|')
  }
}
