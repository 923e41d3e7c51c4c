import { FILE_MARKER_SOURCE } from '#shared/file-change-marker.ts'

export interface PathReplacement {
  from: string
  to: string
}

/** The old path as any system and tool may have written it, and what stands there from now on. */
export function createPathReplacements(oldPath: string, newPath: string): PathReplacement[] {
  const pairs = [
    { from: oldPath, to: newPath },
    { from: oldPath.replaceAll('\\', '/'), to: newPath.replaceAll('\\', '/') },
    { from: oldPath.replaceAll('/', '\\'), to: newPath.replaceAll('/', '\\') },
  ]
  return pairs.filter(
    ({ from, to }, index) =>
      from !== '' && from !== to && pairs.findIndex((pair) => pair.from === from) === index,
  )
}

/** Walks through a stored message to its texts. `counts` says how often each of the pairs was found. */
export function replaceImportedProjectPathsInValue(
  value: unknown,
  pairs: readonly PathReplacement[],
  counts: number[],
  newProjectPath: string,
): unknown {
  const replace = (part: unknown) => replaceImportedProjectPathsInValue(part, pairs, counts, newProjectPath)
  if (typeof value === 'string') return replaceInText(value, pairs, counts, newProjectPath)
  if (Array.isArray(value)) return value.map(replace)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, replace(part)]))
}

function replaceInText(
  text: string,
  pairs: readonly PathReplacement[],
  counts: number[],
  newProjectPath: string,
): string {
  let result = text
  for (const [index, { from, to }] of pairs.entries()) {
    const parts = result.split(from)
    counts[index] = (counts[index] ?? 0) + parts.length - 1
    result = parts.join(to)
  }
  // A marker that names the project folder itself stands for no file.
  const folderNames = [
    newProjectPath,
    newProjectPath.replaceAll('\\', '/'),
    newProjectPath.replaceAll('/', '\\'),
    JSON.stringify(newProjectPath).slice(1, -1),
  ]
  return result
    .replace(new RegExp(FILE_MARKER_SOURCE, 'g'), (marker, _action, _step, path) =>
      folderNames.includes(path) ? '' : marker,
    )
    .replace(/\n(?:[ \t]*\n){2,}/g, '\n\n')
}
