/*
 * Keeps the current shortcut context and tells listeners when it changes. Focus events are turned
 * into values by reading the marks around the focused element, and then take the same path through
 * `update` as other values. The context is replaced, not altered, so a snapshot taken earlier
 * keeps its values.
 */
import { Listeners } from '#shared/utils/listeners.ts'
import type {
  ShortcutContext,
  ShortcutContextValues,
  ShortcutOs,
  ShortcutRuntime,
} from './shortcut-context.ts'

const DEFAULT_SHORTCUT_CONTEXT: Omit<ShortcutContext, 'runtime' | 'os'> = {
  focusOwner: null,
  focusPath: ['app'],
  activePanel: null,
  inputFocus: false,
  editorFocus: false,
  filePreviewFocus: false,
  sidebarFocus: false,
  suggestionVisible: false,
  searchVisible: false,
  activeSearch: null,
  commandPaletteVisible: false,
  shortcutCaptureActive: false,
  agentSlotHintsVisible: false,
  confirmDialogVisible: false,
  isComposing: false,
  isGenerating: false,
  currentAgentLocked: false,
}

export class ShortcutContextStore {
  readonly #listeners = new Listeners()
  #context: ShortcutContext

  constructor(runtime: ShortcutRuntime, os: ShortcutOs) {
    this.#context = { runtime, os, ...DEFAULT_SHORTCUT_CONTEXT }
  }

  readonly getSnapshot = (): ShortcutContext => this.#context

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  update(values: ShortcutContextValues): void {
    const next = { ...this.#context, ...values }
    const keys = Object.keys(values) as (keyof ShortcutContextValues)[]
    // Compares just the given values, with `===`: an empty object changes nothing, and a new array
    // counts as a change even if its items are equal.
    if (keys.every((key) => next[key] === this.#context[key])) return
    this.#context = next
    this.#listeners.call()
  }

  /** Reads where the focus is from the scope and owner marks around it. */
  updateFocus(target: EventTarget | null): void {
    // A target that isn't an element, such as the document, counts as no focus: the owner is
    // `workbench` and the path is `app` alone.
    const element = target instanceof Element ? target : null
    const inputFocus = isEditableTarget(element)
    const focusOwner =
      element?.closest('[data-shortcut-owner]')?.getAttribute('data-shortcut-owner') ??
      (inputFocus ? 'otherInput' : 'workbench')
    const focusPath = findScopes(element)
    this.update({
      focusOwner,
      focusPath,
      inputFocus,
      editorFocus: focusOwner === 'fileEditor',
      filePreviewFocus:
        focusPath.includes('filePreview') || focusOwner === 'fileEditor' || focusOwner === 'fileSearch',
      sidebarFocus: focusPath.includes('sidebar'),
    })
  }
}

/**
 * Types left out, such as `number` or `date`, count as editable.
 */
const INPUTS_WITHOUT_TEXT = [
  'button',
  'checkbox',
  'color',
  'file',
  'image',
  'radio',
  'range',
  'reset',
  'submit',
]

export function isEditableTarget(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  if (target instanceof HTMLInputElement) return !INPUTS_WITHOUT_TEXT.includes(target.type)
  return (
    target instanceof HTMLTextAreaElement ||
    target.isContentEditable ||
    target.getAttribute('role') === 'textbox'
  )
}

/** Innermost first; `app` is around everything. */
function findScopes(element: Element | null): string[] {
  const scopes = new Set<string>()
  for (let scope = element?.closest('[data-shortcut-scope]'); scope; ) {
    scopes.add(scope.getAttribute('data-shortcut-scope') ?? '')
    // Continues from the parent, because `closest` would find the same element again and the loop
    // would never end.
    scope = scope.parentElement?.closest('[data-shortcut-scope]')
  }
  // A set keeps the first place of a repeated name, so `app` goes last unless a mark has already
  // named it.
  return [...scopes.add('app')]
}
