import type { Nodes } from 'hast'

/** All text in a rendered element. */
export function getHastText(node: Nodes | undefined): string {
  if (!node) return ''
  if ('children' in node) return node.children.map(getHastText).join('')
  return node.type === 'text' ? node.value : ''
}
