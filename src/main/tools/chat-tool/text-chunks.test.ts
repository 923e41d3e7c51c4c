/*
 * Pins down where a long text is cut and how neighbouring chunks overlap. The table gives the
 * expected length of the first chunk for a size of 1000, and the second chunk must then run to the
 * end of the text.
 */
import { expect, test } from 'vitest'
import { splitTextIntoChunks } from './text-chunks.ts'

const fill = (length: number) => 'x'.repeat(length)

test.each<[name: string, text: string, firstChunk: number]>([
  ['without a mark, at the full size', fill(1500), 1000],
  ['behind a paragraph, though a sentence ends later', `${fill(850)}\n\n${fill(50)}。${fill(600)}`, 852],
  ['behind the better mark', `${fill(850)}！${fill(50)}.${fill(600)}`, 851],
  ['not as early as this', `${fill(800)}。${fill(700)}`, 1000],
  ['behind a mark right at the end', `${fill(1000)}\n\n${fill(500)}`, 1002],
])('a long text is cut %s', (_name, text, firstChunk) => {
  const [first, second, ...rest] = splitTextIntoChunks(text, 1000)
  expect(first).toBe(text.slice(0, firstChunk))
  // The second chunk starts 200 characters before the cut, so a first chunk of 852 gives a start
  // at 652.
  expect(second).toBe(text.slice(firstChunk - 200))
  expect(rest).toEqual([])
})

test('chunks get on with the text, whatever size is asked for', () => {
  for (const size of [-5, 1, 200, 250.5]) {
    const chunks = splitTextIntoChunks(fill(1000), size)
    // All four sizes are raised to 250, so each step gains 50 characters: starts at 0, 50 and so
    // on up to 750 make 16 chunks.
    expect(chunks).toHaveLength(16)
    expect(chunks.at(-1)).toHaveLength(250)
  }
  for (const text of ['', fill(1000)]) expect(splitTextIntoChunks(text, 1000)).toEqual([text])
})
