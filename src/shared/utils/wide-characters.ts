/** How many of the text's code units are East Asian characters. A loop, since a match list of a long text is slow. */
export function countWideCharacters(text: string): number {
  let count = 0
  for (let position = 0; position < text.length; position += 1) {
    if (isWide(text.charCodeAt(position))) count += 1
  }
  return count
}

function isWide(unit: number): boolean {
  return (
    unit >= 0x3040 &&
    ((unit >= 0x4e00 && unit <= 0x9fff) || // ideographs
      (unit >= 0x3400 && unit <= 0x4dbf) || // ideographs, extension A
      unit <= 0x30ff || // kana
      (unit >= 0xac00 && unit <= 0xd7af) || // Hangul
      (unit >= 0xff00 && unit <= 0xffef)) // half-width and full-width forms
  )
}
