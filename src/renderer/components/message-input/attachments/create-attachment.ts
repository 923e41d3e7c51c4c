/*
 * Turns a file or a path into an attachment for the draft. createReference records a path alone;
 * createAttachment refers to a file on disk if the desktop host knows its path, and otherwise
 * uploads the content.
 */
import { getMediaKey, imageDataCache } from '#renderer/agent-files/media-caches.ts'
import { ApiClient } from '#renderer/client/api-client.ts'
import { getBridge, isDesktopMode } from '#renderer/client/host.ts'
import { toDataAddress } from '#renderer/client/image-data.ts'
import { isImagePath } from '#renderer/components/icons/file-type.ts'
import type { ComposerFile, ComposerImage } from '#renderer/state/composer-attachment.ts'
import { generateId } from '#shared/utils/identifiers.ts'

/**
 * The functions below return it with a single entry in one of the lists, so a result can be merged
 * without asking for its kind.
 */
export interface Attachments {
  images: ComposerImage[]
  files: ComposerFile[]
}

const UNKNOWN_TYPE = 'application/octet-stream'

/**
 * Goes by the type the browser reports. A file without one counts as an ordinary file.
 */
export function isImageFile(file: File): boolean {
  return file.type.startsWith('image/')
}

/**
 * Ids carry the origin of an attachment: isUserSelected relies on this prefix, so ids made for
 * other origins must not begin with it.
 */
const REFERENCE = 'ref'

/** A file that was only named by its path must be one that the agent may read. */
export function isUserSelected({ id }: { id: string }): boolean {
  return !id.startsWith(REFERENCE)
}

/** A file on disk that was named by its path. */
export function createReference(path: string, name: string, attachmentOrder: number): Attachments {
  // Nothing is read from disk here, so the size stays 0 and the kind is judged by the name.
  const reference = { id: generateId(REFERENCE), path, name, size: 0, isReference: true, attachmentOrder }
  return isImagePath(name)
    ? { images: [reference], files: [] }
    : { images: [], files: [{ ...reference, type: UNKNOWN_TYPE }] }
}

/** The user's own file, or a copy in the host where the page doesn't learn its path. */
export async function createAttachment(
  tabId: string,
  file: File,
  attachmentOrder: number,
): Promise<Attachments> {
  const { name, size, type } = file
  // Without a path, as in a browser, the content has to be uploaded below.
  const path = isDesktopMode() ? getBridge().getPathForFile(file) : ''
  if (path) {
    const own = { id: generateId('local'), path, name, size, isReference: true, attachmentOrder }
    return isImageFile(file)
      ? { images: [own], files: [] }
      : { images: [], files: [{ ...own, type: type || UNKNOWN_TYPE }] }
  }
  const content = await toDataAddress(file)
  if (isImageFile(file)) {
    const answer = await ApiClient.uploadImage(name || 'pasted-image.png', content, size)
    // A failed upload rejects the promise, so the caller never gets a half-made attachment.
    if (!answer.success) throw new Error(answer.error)
    // The image data goes into the cache under tab and path, and the attachment itself stays
    // small.
    const { dataUrl, ...image } = answer.image
    imageDataCache.set(getMediaKey(tabId, image.path), dataUrl)
    return { images: [{ ...image, attachmentOrder }], files: [] }
  }
  const answer = await ApiClient.uploadFile(name, content, size, type || UNKNOWN_TYPE)
  if (!answer.success) throw new Error(answer.error)
  return { images: [], files: [{ ...answer.file, attachmentOrder }] }
}
