/** Every place in the element's texts that reads like the query, whatever the case of its letters. */
export function findText(element: Element, query: string): Range[] {
  if (!query.trim()) return []
  const pattern = new RegExp(query.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'), 'giu')
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const found: Range[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    for (const { 0: match, index } of text.data.matchAll(pattern)) {
      const range = new Range()
      range.setStart(text, index)
      range.setEnd(text, index + match.length)
      found.push(range)
    }
  }
  return found
}
