/*
 * Stores the unsent text, images and files of each tab in the kept state, under a key made from
 * the tab's id. Reading falls back to one shared empty draft.
 */
import type { ComposerFile, ComposerImage } from '#renderer/state/composer-attachment.ts'
import { getKeptState, setKeptState } from '#renderer/state/kept-state.ts'
import { useKeptState } from '#renderer/state/use-kept-state.ts'

/** What the user hasn't sent yet to one agent. */
export interface ComposerDraft {
  text: string
  images: ComposerImage[]
  files: ComposerFile[]
}

/**
 * One object for all, so an absent draft gives the same lists at each render and memos on them
 * hold. It must not be mutated.
 */
const EMPTY_DRAFT: ComposerDraft = { text: '', images: [], files: [] }

const nameOf = (tabId: string) => `composer:${tabId}`

export function useComposerDraft(tabId: string): ComposerDraft {
  return useKeptState(nameOf(tabId), EMPTY_DRAFT)[0]
}

export function getComposerDraft(tabId: string): ComposerDraft {
  return (getKeptState(nameOf(tabId)) as ComposerDraft | undefined) ?? EMPTY_DRAFT
}

export function changeComposerDraft(tabId: string, change: Partial<ComposerDraft>): void {
  const draft = { ...getComposerDraft(tabId), ...change }
  // A draft with nothing in it is stored as undefined. A single space still counts as text.
  const isEmpty = !draft.text && draft.images.length === 0 && draft.files.length === 0
  setKeptState(nameOf(tabId), isEmpty ? undefined : draft)
}
