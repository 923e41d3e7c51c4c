import type { Element, ElementContent, Root, RootContent } from 'hast'
import type { StreamReveal } from '../displayed-text.ts'

const STREAM_REVEAL_TAGS = new Set([
  ...['p', 'pre', 'table', 'blockquote', 'ul', 'ol', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6'],
  ...['code', 'a', 'strong', 'em', 'del'],
])

/** Marks what was rendered from a range of the Markdown text, so that it fades in. */
export function createStreamRevealPlugin({ start, end, version }: StreamReveal) {
  // Two classes with the same fade: the change from one to the other starts it again.
  const parity = version % 2 === 0 ? 'even' : 'odd'
  const className = ['terminal-stream-reveal-content', `terminal-stream-reveal-content-${parity}`]
  const wrap = (value: string): Element => ({
    type: 'element',
    tagName: 'span',
    properties: { className },
    children: [{ type: 'text', value }],
  })

  const markChild = (child: RootContent): RootContent[] => {
    const childStart = child.position?.start.offset
    const childEnd = child.position?.end.offset
    if (childStart === undefined || childEnd === undefined) return [child]
    if (childStart >= end || childEnd <= start) return [child]
    if (child.type === 'text') {
      const { value } = child
      // Entities and escapes: their characters have no places of their own.
      if (childEnd - childStart !== value.length) return [wrap(value)]
      const from = Math.max(start - childStart, 0)
      const to = Math.min(end - childStart, value.length)
      return [
        { type: 'text' as const, value: value.slice(0, from) },
        wrap(value.slice(from, to)),
        { type: 'text' as const, value: value.slice(to) },
      ].filter((piece) => piece.type !== 'text' || piece.value)
    }
    if (child.type !== 'element') return [child]
    if (STREAM_REVEAL_TAGS.has(child.tagName) && childStart >= start && childEnd <= end) {
      const own = child.properties.className
      child.properties.className = [...(Array.isArray(own) ? own : []), ...className]
    } else {
      child.children = child.children.flatMap(markChild) as ElementContent[]
    }
    return [child]
  }

  return () => (tree: Root) => {
    tree.children = tree.children.flatMap(markChild)
  }
}
