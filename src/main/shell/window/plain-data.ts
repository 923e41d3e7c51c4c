export interface BinaryText {
  toText(bytes: Uint8Array): string
  toBytes(text: string): Uint8Array
}

/**
 * Writes plain data as text and reads it again: JSON that also carries byte buffers, the undefined entries of lists,
 * and the names of objects that cross by another way. The records of long lists stand on lines of their own, in front
 * of the rest, so that they can be read one by one. The window's page runs the source text of this function too, so it
 * uses nothing from outside.
 */
export function createPlainDataFormat({ toText, toBytes }: BinaryText) {
  // A key that begins with this character occurs in no record of ours.
  const typeKey = '\u0000type'
  const longList = 20
  const views: (new (buffer: ArrayBuffer) => ArrayBufferView)[] = [
    Uint8Array,
    Uint8ClampedArray,
    Int8Array,
    Uint16Array,
    Int16Array,
    Uint32Array,
    Int32Array,
    Float32Array,
    Float64Array,
    DataView,
  ]

  function encode(value: unknown, nameOf?: (object: object) => string | undefined): string {
    const lines: string[] = []
    const writeLine = (record: unknown) => ({ [typeKey]: 'line', text: `${lines.push(write(record)) - 1}` })
    lines.push(write(value, (list) => list.map(writeLine)))
    return lines.join('\n')

    function write(value: unknown, divide?: (list: unknown[]) => unknown[]): string {
      return JSON.stringify(value, function (this: Record<string, unknown>, key, converted) {
        // `converted` no longer tells a buffer: those of Node turn themselves into lists of numbers.
        const original = this[key]
        if (original === undefined) return Array.isArray(this) ? { [typeKey]: 'undefined' } : undefined
        if (original instanceof ArrayBuffer) {
          return { [typeKey]: 'ArrayBuffer', text: toText(new Uint8Array(original)) }
        }
        if (ArrayBuffer.isView(original)) {
          const { buffer, byteOffset, byteLength } = original
          const type = Object.prototype.toString.call(original).slice('[object '.length, -1)
          return { [typeKey]: type, text: toText(new Uint8Array(buffer, byteOffset, byteLength)) }
        }
        const name = typeof original === 'object' && original && nameOf?.(original)
        if (name) return { [typeKey]: 'named', text: name }
        const isLongList = Array.isArray(original) && original.length >= longList
        return isLongList && original.every((entry) => entry && typeof entry === 'object')
          ? (divide?.(original) ?? converted)
          : converted
      })
    }
  }

  function decode(text: string, findNamed?: (name: string) => unknown): unknown {
    const read = createReader(findNamed)
    return text.split('\n').map(read).at(-1)
  }

  /** Reads the lines of a text in their order. The last one is the whole. */
  function createReader(findNamed?: (name: string) => unknown): (line: string) => unknown {
    const values: unknown[] = []
    return (line) => {
      const value: unknown = JSON.parse(line)
      values.push(line.includes('"\\u0000type"') ? restore(value) : value)
      return values.at(-1)
    }

    function restore(value: unknown): unknown {
      if (typeof value !== 'object' || value === null) return value
      const record = value as Record<string, unknown>
      const typeName = record[typeKey]
      if (typeName === undefined) {
        for (const key of Object.keys(record)) record[key] = restore(record[key])
        return record
      }
      if (typeName === 'undefined') return undefined
      if (typeName === 'named') return findNamed?.(String(record.text))
      if (typeName === 'line') return values[Number(record.text)]
      const buffer = new Uint8Array(toBytes(String(record.text))).buffer
      const View = views.find(({ name }) => name === typeName)
      return View ? new View(buffer) : buffer
    }
  }

  return { encode, decode, createReader }
}
