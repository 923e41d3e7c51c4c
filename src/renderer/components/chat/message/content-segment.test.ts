/*
 * Checks how text is cut at tool and file markers and how it is copied without them. The markers
 * come from the shared formatters, and split shortens the segments to plain lists.
 */
import { describe, expect, it } from 'vitest'
import { formatFileChangeMarker, formatToolMarker } from '#shared/file-change-marker.ts'
import { splitMarkedContent, stripContentMarkers } from './content-segment.ts'

const tool = formatToolMarker
const file = (path: string) => formatFileChangeMarker('edit', 's', path)
/** Short forms: texts as they are, groups as lists. */
const split = (text: string) =>
  splitMarkedContent(text).map((segment) => {
    if (segment.type === 'text') return segment.text
    return segment.type === 'tool-group' ? segment.toolStepIds : segment.files.map(({ filePath }) => filePath)
  })

describe('splitMarkedContent', () => {
  // Blanks between two markers vanish, while those before further text stay with it, as in ' \nb'.
  // A single backtick reaches no further than its line, so a marker on the next line counts.
  it.each([
    ['groups across blanks', `a${tool('1')}\n\n${tool('2')} \nb`, ['a', ['1', '2'], ' \nb']],
    [
      'one kind of marker in each',
      `${file('/a')}\n${file('C:/b')}\n${tool('1')}\n${file('/c')}\n`,
      [['/a', 'C:/b'], ['1'], ['/c']],
    ],
    [
      'no markers in code',
      `\`${tool('1')}\`\n\`\`\`\n${tool('2')}\n\`\`\`\n${tool('3')}`,
      [expect.any(String), ['3']],
    ],
    ['code that ends with its line', `a \` b\n${tool('1')}`, ['a ` b\n', ['1']]],
    ['plain text', ' a ', [' a ']],
    ['nothing', '', ['']],
  ])('%s', (_, text, segments) => expect(split(text)).toEqual(segments))

  it('reads markers of older versions', () => {
    // The colon in 'C:' belongs to the path. There is no step id, and toEqual passes over an
    // undefined one.
    expect(splitMarkedContent('⟦korvane-file:write:C:\\a.txt⟧')).toEqual([
      { type: 'file-group', files: [{ action: 'write', filePath: 'C:\\a.txt' }] },
    ])
  })
})

it('copies text without markers and the space around them', () => {
  expect(stripContentMarkers(`a\n\n${tool('1')}\n \n\nb\n\n\nc `)).toBe('a\n\nb\n\nc')
  // Without a marker, nothing is trimmed or shortened.
  expect(stripContentMarkers('a\n\n\n b ')).toBe('a\n\n\n b ')
})
