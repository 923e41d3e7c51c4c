/** The events of the model services, as far as they begin a tool call. */
interface ServiceEvent {
  // Chat completions.
  choices?: { delta?: { tool_calls?: { index?: number; id?: string; function?: { name?: string } }[] } }[]
  // Responses.
  output_index?: number
  item?: { type?: string; call_id?: string }
  // Anthropic messages.
  index?: number
  content_block?: { type?: string; id?: string }
}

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
  return (event) => {
    const { choices, output_index, item, index, content_block } = (event ?? {}) as ServiceEvent
    for (const call of choices?.[0]?.delta?.tool_calls ?? []) {
      // Further pieces carry the place alone.
      const isNamed = call.id || call.function?.name
      if (isNamed && call.index !== undefined) call.id = separate(call.id, call.index)
    }
    if (item?.type === 'function_call' && output_index !== undefined) {
      item.call_id = separate(item.call_id, output_index)
    }
    if (content_block?.type === 'tool_use' && index !== undefined) {
      content_block.id = separate(content_block.id, index)
    }
  }
}
