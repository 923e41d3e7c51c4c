import { isDesktopMode } from '#renderer/client/host.ts'
import { getKeptState, setKeptState } from '#renderer/state/kept-state.ts'
import type { ModelConfigProfile } from '#types/config.ts'

export interface ModelProfileList {
  profiles: ModelConfigProfile[]
  selectedId: string
  /** What is stored couldn't be read: these profiles come on top of it. */
  isUnread: boolean
}

const NAME = 'model-edits'

/** What the user hadn't saved yet when the window was closed. */
export function getKeptModelEdits(): ModelProfileList | undefined {
  return getKeptState(NAME) as ModelProfileList | undefined
}

/** Not in a browser, whose storage is no place for keys. */
export function keepModelEdits(list: ModelProfileList | undefined): void {
  if (isDesktopMode() && (list || getKeptModelEdits())) setKeptState(NAME, list)
}
