import { COMBINED_MARKER_SOURCE, type FileChangeMarker } from '#shared/file-change-marker.ts'

/** One piece of an answer's text, cut at the markers in it. */
export type ContentSegment =
  | { type: 'text'; text: string }
  | { type: 'file-group'; files: FileChangeMarker[] }
  | { type: 'tool-group'; toolStepIds: string[] }

/** Neighbouring markers of one kind, with nothing but blanks between them, form one group. */
export function splitMarkedContent(text: string): ContentSegment[] {
  const segments: ContentSegment[] = []
  const addText = (piece: string) => {
    const followsGroup = segments.length > 0 && segments.at(-1)?.type !== 'text'
    if (piece && !(followsGroup && !piece.trim())) segments.push({ type: 'text', text: piece })
  }

  const isInsideCode = followCode(text)
  let end = 0
  for (const match of text.matchAll(new RegExp(COMBINED_MARKER_SOURCE, 'g'))) {
    if (isInsideCode(match.index)) continue
    addText(text.slice(end, match.index))
    end = match.index + match[0].length

    const [, action, stepId, filePath, toolStepId] = match
    const group = segments.at(-1)
    if (toolStepId !== undefined) {
      if (group?.type === 'tool-group') group.toolStepIds.push(toolStepId)
      else segments.push({ type: 'tool-group', toolStepIds: [toolStepId] })
    } else {
      const file = { action, stepId, filePath } as FileChangeMarker
      if (group?.type === 'file-group') group.files.push(file)
      else segments.push({ type: 'file-group', files: [file] })
    }
  }
  addText(text.slice(end))
  return segments.length > 0 ? segments : [{ type: 'text', text }]
}

/** For texts that leave the conversation: markers mean something to the page alone. */
export function stripContentMarkers(text: string): string {
  const segments = splitMarkedContent(text)
  if (segments.every((segment) => segment.type === 'text')) return text
  return segments
    .map((segment) => (segment.type === 'text' ? segment.text : ''))
    .join('')
    .replace(/\n(?:[ \t]*\n){2,}/g, '\n\n')
    .trim()
}

/** Answers for rising positions whether they lie in code, where a marker is an example and not a marker. */
function followCode(text: string): (position: number) => boolean {
  const marks = /```|`|\n/g
  let mark = marks.exec(text)
  let isInBlock = false
  let isInSpan = false
  return (position) => {
    for (; mark && mark.index < position; mark = marks.exec(text)) {
      if (mark[0] === '`') isInSpan = !isInBlock && !isInSpan
      else isInSpan = false
      if (mark[0] === '```') isInBlock = !isInBlock
    }
    return isInBlock || isInSpan
  }
}
