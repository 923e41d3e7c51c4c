import { getMimeType } from '#shared/utils/mime-type.ts'

export function imageToDataUrl(bytes: Buffer, extension: string): string {
  return `data:${getMimeType(extension)};base64,${bytes.toString('base64')}`
}

/** Null for anything but a Base64 data URL. */
export function decodeDataUrl(dataUrl: unknown): Buffer | null {
  if (typeof dataUrl !== 'string') return null
  const start = dataUrl.indexOf(',') + 1
  // The text can be huge, so no pattern runs over all of it.
  return /^data:[^;,]*;base64,$/.test(dataUrl.slice(0, start))
    ? Buffer.from(dataUrl.slice(start), 'base64')
    : null
}
