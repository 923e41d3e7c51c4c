/** An image or a file that goes with the next message of a tab. */
export interface ComposerAttachment {
  id: string
  path: string
  name: string
  /** Bytes; 0 for a reference by path. */
  size: number
  /** The user's own file, not an uploaded copy. */
  isReference?: boolean
  /** The place among all attachments of the tab. */
  attachmentOrder?: number
}

export type ComposerImage = ComposerAttachment

export interface ComposerFile extends ComposerAttachment {
  /** The MIME type. */
  type: string
}

export interface SendOptions {
  /** The text joins the answer that is running instead of waiting for its end. */
  isSupplementary?: boolean
}

/** Answers whether the message is on its way. Otherwise it stays where it was written. */
export type SendMessage = (
  text: string,
  images?: ComposerImage[],
  files?: ComposerFile[],
  options?: SendOptions,
) => boolean
