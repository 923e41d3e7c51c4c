/**
 * Builds Markdown blocks as strings without blank lines around them; the callers join the blocks.
 */
export function bulletList(items: readonly string[]): string {
  return items.map((item) => `- ${item}`).join('\n')
}

export function table(columns: readonly string[], rows: readonly (readonly string[])[]): string {
  // Cells are not escaped: a `|` inside one would begin another column.
  const lines = [columns, columns.map(() => '---'), ...rows]
  return lines.map((cells) => `| ${cells.join(' | ')} |`).join('\n')
}

export function codeBlock(language: string, ...lines: string[]): string {
  return ['```', language, '\n', lines.join('\n'), '\n```'].join('')
}

export function jsonBlock(value: object): string {
  return codeBlock('json', JSON.stringify(value, null, 2))
}
