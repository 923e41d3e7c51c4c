/*
 * Keeps the images and files of a tab's unsent message in step with the tokens in its text. Files
 * added or removed change the lists of the stored draft, and the text is then reconciled from the
 * old order to the new one. A file reference goes the other way round: its token is written over a
 * range of the field first, and the lists follow. Every attachment gets an order number from one
 * counter shared by all tabs, taken before its upload starts.
 */
import { type RefObject, useMemo } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import {
  formatAttachmentToken,
  type OrderedAttachment,
  orderAttachments,
  reconcileAttachmentTokens,
} from '#renderer/state/attachment-tokens.ts'
import { replaceTextRange } from '#renderer/state/text-edit.ts'
import { applyTextEdit } from '../apply-text-edit.ts'
import { changeComposerDraft, getComposerDraft, useComposerDraft } from '../composer-draft.ts'
import type { ChangeText } from '../use-text-change.ts'
import { MAX_ATTACHMENTS } from './attachment-limits.ts'
import { type Attachments, createAttachment, createReference } from './create-attachment.ts'
import { trackUpload, useIsUploading } from './pending-uploads.ts'

export interface TabAttachments {
  /** In the order in which the text counts them. */
  attachments: OrderedAttachment[]
  isUploading: boolean
  /** They belong to the tab of this moment, however long they take. */
  addFiles: (files: readonly File[]) => Promise<void>
  /** Writes the file's token over the range. Does nothing when it is attached already, or one too many. */
  addFileReference: (path: string, name: string, start: number, end: number) => void
  removeAttachment: (attachment: OrderedAttachment) => void
}

/** What goes with the next message of a tab. The tokens in the text follow it. */
export function useTabAttachments(
  tabId: string,
  field: RefObject<HTMLTextAreaElement | null>,
  changeText: ChangeText,
): TabAttachments {
  const { images, files } = useComposerDraft(tabId)
  const attachments = useMemo(() => orderAttachments(images, files), [images, files])
  const isUploading = useIsUploading(tabId)

  // Works on the stored draft, not on the lists last rendered, because an upload may end after the
  // user has gone to another tab. That is also why the tab's id is passed in.
  const change = (changedTabId: string, update: (before: Attachments) => Attachments) => {
    const before = getComposerDraft(changedTabId)
    const after = update(before)
    changeComposerDraft(changedTabId, after)
    const [previous, current] = [before, after].map(({ images, files }) => orderAttachments(images, files))
    changeText(changedTabId, (text, caret) => reconcileAttachmentTokens(text, previous!, current!, caret))
  }

  return {
    attachments,
    isUploading,
    async addFiles(newFiles) {
      field.current?.focus()
      // Reserved before the first wait, so a batch that starts during this upload gets later
      // numbers. From a counter of 0 and an empty draft, three files take 0 to 2 and the next
      // batch starts at 3.
      const firstOrder = reserveOrders(attachments, newFiles.length)
      // A file that fails answers with empty lists instead of rejecting, so the others of its
      // batch still arrive. Its order number is left as a gap.
      const creations = newFiles.map((file, index) =>
        createAttachment(tabId, file, firstOrder + index).catch((error) => {
          console.error(`“${file.name}” was not attached:`, error)
          return { images: [], files: [] }
        }),
      )
      const created = await trackUpload(tabId, Promise.all(creations))
      // The lists are read again here, so whatever was attached or removed during the upload is
      // kept.
      change(tabId, ({ images, files }) => ({
        images: [...images, ...created.flatMap(({ images }) => images)],
        files: [...files, ...created.flatMap(({ files }) => files)],
      }))
    },
    addFileReference(path, name, start, end) {
      // Several may come at once, before anything is drawn again.
      const { images, files } = getComposerDraft(tabId)
      const existing = orderAttachments(images, files)
      const isAttached = existing.some((attachment) => attachment.path === path)
      if (isAttached || existing.length >= MAX_ATTACHMENTS || !field.current) return
      const added = createReference(path, name, reserveOrders(existing, 1))
      const [attachment] = orderAttachments(added.images, added.files)
      // The new attachment has the highest order and so comes last: with two attached already, its
      // index is 2.
      const token = formatAttachmentToken(attachment!, existing.length)
      applyTextEdit(field.current, replaceTextRange(field.current.value, start, end, token))
      // The text holds the token by now, so only the lists change and nothing is reconciled.
      changeComposerDraft(tabId, {
        images: [...images, ...added.images],
        files: [...files, ...added.files],
      })
    },
    removeAttachment({ id, path }) {
      field.current?.focus()
      // The file on disk is deleted only for an attachment that isn't a reference.
      const isCopy = [...images, ...files].some(
        (attachment) => attachment.id === id && !attachment.isReference,
      )
      // Not waited for: the attachment leaves the draft even if the deletion fails.
      if (isCopy) ApiClient.deleteTempFile(path).catch(console.error)
      change(tabId, ({ images, files }) => ({
        images: images.filter((image) => image.id !== id),
        files: files.filter((file) => file.id !== id),
      }))
    },
  }
}

/** Attachments take their places before they have arrived. */
let nextOrder = 0

/**
 * Takes a run of numbers and returns the first. The list must be in order, as only its last entry
 * is looked at. With the counter at 0 and a last order of 4, two new attachments get 5 and 6, and
 * the counter moves to 7.
 */
function reserveOrders(attachments: readonly OrderedAttachment[], count: number): number {
  const order = Math.max(nextOrder, (attachments.at(-1)?.order ?? -1) + 1)
  nextOrder = order + count
  return order
}
