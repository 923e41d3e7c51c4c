import { removeEnclosed } from './enclosed-text.ts'

/** Removes the tool and file markers, which mean something to the page alone, before a text leaves the system. */
export function stripAgentMarkers(text: string, { trim = true }: { trim?: boolean } = {}): string {
  const plain = removeEnclosed(text, /⟦korvane-(?:tool|file):[^⟧]*⟧/g, '⟧').replace(/\n{3,}/g, '\n\n')
  return trim ? plain.trim() : plain
}
