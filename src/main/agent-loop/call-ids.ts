/** The events of the model services, as far as they begin a tool call. */
interface ServiceEvent {
  // Chat completions.
  choices?: { delta?: { tool_calls?: ChatCall[] } }[]
  // Responses.
  output_index?: number
  item?: { type?: string; call_id?: string }
  // Anthropic messages.
  index?: number
  content_block?: { type?: string; id?: string }
}

type ChatCall = { index?: number; id?: string; function?: { name?: string } }

/**
 * Gives each tool call of one answer an id of its own: some services send the same one twice, or none. It changes the
 * events before the client reads them, since the client already joins the pieces of a call by its id.
 */
export function createCallSeparator(): (event: unknown) => void {
  const places = new Map<string, number>()
  const separate = (id: string | undefined, place: number): string => {
    if (!id || (places.get(id) ?? place) !== place) return `${id || 'call'}_${place}`
    places.set(id, place)
    return id
  }
  const findChatCall = createChatCallFinder(separate)
  return (event) => {
    const { choices, output_index, item, index, content_block } = (event ?? {}) as ServiceEvent
    for (const piece of choices?.[0]?.delta?.tool_calls ?? []) Object.assign(piece, findChatCall(piece))
    if (item?.type === 'function_call' && output_index !== undefined) {
      item.call_id = separate(item.call_id, output_index)
    }
    if (content_block?.type === 'tool_use' && index !== undefined) {
      content_block.id = separate(content_block.id, index)
    }
  }
}

interface SeparateCall {
  index: number
  id: string
}

/**
 * Finds the call to which a piece belongs. Some services give all calls of an answer one index, or none: there, another
 * name begins another call, and so does the same name with another id.
 */
function createChatCallFinder(separate: (id: string | undefined, place: number) => string) {
  const latest = new Map<number | undefined, { id?: string; name?: string; call: SeparateCall }>()
  let count = 0
  return ({ index, id, function: { name } = {} }: ChatCall): SeparateCall => {
    const known = latest.get(index)
    const isOther = name && known?.name && (id && known.id ? id !== known.id : name !== known.name)
    if (known && !isOther) {
      known.name ||= name
      return known.call
    }
    const call = { index: count, id: separate(id, count) }
    latest.set(index, { id, name, call })
    count++
    return call
  }
}
