/*
 * Packs image bytes into a Base64 data URL, typed by extension.
 */
import { getMimeType } from '#shared/utils/mime-type.ts'

export function imageToDataUrl(bytes: Buffer, extension: string): string {
  return `data:${getMimeType(extension)};base64,${bytes.toString('base64')}`
}
