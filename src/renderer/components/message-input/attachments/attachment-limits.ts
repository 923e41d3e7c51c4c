/*
 * Decides which files a message can still take, by number and by size. Picked files are checked
 * one by one with a notice for refusals, dropped or pasted ones all at once and silently.
 */
import {
  MAX_FILE_SIZE_MB,
  MAX_IMAGE_SIZE_MB,
  MAX_UPLOAD_FILES,
  MAX_UPLOAD_IMAGES,
} from '#shared/constants/upload-limits.ts'
import { type Attachments, isImageFile } from './create-attachment.ts'

/** Of all kinds together, for one message. */
export const MAX_ATTACHMENTS = MAX_UPLOAD_IMAGES

export type AttachmentRefusal = 'tooMany' | 'imageTooLarge' | 'fileTooLarge'

/** Tells of each file that can't be taken. */
export async function selectPickedFiles(
  files: readonly File[],
  count: number,
  refuse: (reason: AttachmentRefusal, name: string) => Promise<unknown>,
): Promise<File[]> {
  const accepted: File[] = []
  for (const file of files) {
    // If the limit were 5 and the message had 3, two good files would pass and the third would end
    // the loop, with one notice for all the rest. Files that are too large use up no place.
    if (count + accepted.length >= MAX_ATTACHMENTS) {
      await refuse('tooMany', file.name)
      break
    }
    if (isTooLarge(file)) await refuse(isImageFile(file) ? 'imageTooLarge' : 'fileTooLarge', file.name)
    else accepted.push(file)
  }
  return accepted
}

/** Leaves out silently what can't be taken: a paste or a drop must not be interrupted. */
export function selectDroppedFiles(files: readonly File[], existing: Attachments): File[] {
  const others = files.filter((file) => !isImageFile(file))
  // Other files are given their places before images.
  const roomForImages = MAX_ATTACHMENTS - existing.images.length - existing.files.length - others.length
  const roomForFiles = MAX_UPLOAD_FILES - existing.files.length
  // A negative room becomes 0, as slice(0, -1) would keep all but the last file.
  const fitting = (list: File[], room: number) =>
    list.filter((file) => !isTooLarge(file)).slice(0, Math.max(room, 0))
  const accepted = new Set([
    ...fitting(files.filter(isImageFile), roomForImages),
    ...fitting(others, roomForFiles),
  ])
  // Filtering the original list restores the order of the drop, which the two groups had lost.
  return files.filter((file) => accepted.has(file))
}

function isTooLarge(file: File): boolean {
  // A file of exactly the limit still fits.
  return file.size > (isImageFile(file) ? MAX_IMAGE_SIZE_MB : MAX_FILE_SIZE_MB) * 1024 ** 2
}
