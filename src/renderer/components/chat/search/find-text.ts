import { sleep } from '#shared/utils/waiting.ts'

/** Milliseconds of searching between which the page does other things. */
const SEARCH_TIME = 16

/**
 * Every place in the elements' texts that reads like the query, whatever the case of its letters. The browser needn't
 * keep the ranges up to date: there may be hundreds of thousands.
 */
export async function findText(
  elements: Element[],
  query: string,
  signal: AbortSignal,
): Promise<StaticRange[]> {
  if (!query.trim()) return []
  const pattern = new RegExp(query.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'), 'giu')
  const found: StaticRange[] = []
  let pause = performance.now() + SEARCH_TIME
  for (const text of elements.flatMap(listTexts)) {
    for (const { 0: match, index } of text.data.matchAll(pattern)) {
      found.push(
        new StaticRange({
          startContainer: text,
          startOffset: index,
          endContainer: text,
          endOffset: index + match.length,
        }),
      )
    }
    if (performance.now() < pause) continue
    await sleep(0)
    if (signal.aborted) break
    pause = performance.now() + SEARCH_TIME
  }
  return found
}

function listTexts(element: Element): Text[] {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}
