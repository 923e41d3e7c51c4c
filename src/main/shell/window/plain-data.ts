export interface BinaryText {
  toText(bytes: Uint8Array): string
  toBytes(text: string): Uint8Array
}

/**
 * Writes plain data as text and reads it again: JSON that also carries byte buffers, the undefined entries of lists,
 * and the names of objects that cross by another way. The window's page runs the source text of this function too, so it uses nothing from outside.
 */
export function createPlainDataFormat({ toText, toBytes }: BinaryText) {
  // A key that begins with this character occurs in no record of ours.
  const typeKey = '\u0000type'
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
      return converted
    })
  }

  function decode(text: string, findNamed?: (name: string) => unknown): unknown {
    const value: unknown = JSON.parse(text)
    return text.includes('"\\u0000type"') ? restore(value, findNamed) : value
  }

  function restore(value: unknown, findNamed?: (name: string) => unknown): unknown {
    if (typeof value !== 'object' || value === null) return value
    const record = value as Record<string, unknown>
    const typeName = record[typeKey]
    if (typeName === undefined) {
      for (const key of Object.keys(record)) record[key] = restore(record[key], findNamed)
      return record
    }
    if (typeName === 'undefined') return undefined
    if (typeName === 'named') return findNamed?.(String(record.text))
    const buffer = new Uint8Array(toBytes(String(record.text))).buffer
    const View = views.find(({ name }) => name === typeName)
    return View ? new View(buffer) : buffer
  }

  return { encode, decode }
}
