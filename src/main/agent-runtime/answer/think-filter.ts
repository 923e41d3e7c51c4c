import { CLOSING_TAG, OPENING_TAG } from '#shared/utils/think-tags.ts'

const OPENING = new RegExp(OPENING_TAG, 'i')
const CLOSING = new RegExp(CLOSING_TAG, 'i')

/** What becomes of the thinking that the filter finds. */
export interface ThinkingListener {
  begin(): void
  /** With the whole text so far. */
  progress(text: string): void
  complete(text: string): void
}

/**
 * Takes the thinking out of an answer whose model writes it into the text, between think tags. Only what stands at the
 * beginning of a model turn is thinking: later tags are part of the answer.
 */
export class ThinkFilter {
  readonly #listener: ThinkingListener
  /** Text at a turn's beginning that may turn out to belong to an opening tag. */
  #heldBack = ''
  #mayStart = true
  /** The text of the open thinking phase. */
  #thinking: string | undefined

  constructor(listener: ThinkingListener) {
    this.#listener = listener
  }

  /** Answers the part of the answer that is certain by now. */
  processThinkingDelta(delta: string): string {
    let input = this.#takeHeldBack() + delta
    let visible = ''
    while (input) {
      if (this.#thinking !== undefined) {
        input = this.#think(this.#thinking + input)
        continue
      }
      const tag = this.#mayStart ? OPENING.exec(input) : null
      const blank = input.slice(0, tag?.index)
      if (tag && !blank.trim()) {
        visible += blank
        input = input.slice(tag.index + tag[0].length)
        this.#thinking = ''
        this.#listener.begin()
        continue
      }
      if (this.#mayStart && mayBecomeOpeningTag(input)) {
        this.#heldBack = input
        break
      }
      this.#mayStart = false
      return visible + input
    }
    return visible
  }

  /** Answers what the last turn still owed to the answer. */
  beginTurn(): string {
    // A phase that is open now goes on.
    if (this.#thinking !== undefined) return ''
    this.#mayStart = true
    return this.#takeHeldBack()
  }

  /**
   * Ends a phase whose closing tag is missing, and answers the text that belongs to the answer. With
   * `recoverFollowingLines` only the first line is taken for thinking, so that the phase can't swallow the answer.
   */
  finishUnclosedThinking({ recoverFollowingLines }: { recoverFollowingLines: boolean }): string {
    if (this.#thinking === undefined) return this.#takeHeldBack()
    const lineEnd = recoverFollowingLines ? this.#thinking.indexOf('\n') : -1
    if (lineEnd === -1) {
      this.#complete(this.#thinking)
      return ''
    }
    const recovered = this.#thinking.slice(lineEnd + 1)
    this.#complete(this.#thinking.slice(0, lineEnd))
    return recovered
  }

  /** Answers the text behind the closing tag, if there is one by now. */
  #think(text: string): string {
    const tag = CLOSING.exec(text)
    if (!tag) {
      this.#thinking = text
      this.#listener.progress(text)
      return ''
    }
    this.#complete(text.slice(0, tag.index))
    return text.slice(tag.index + tag[0].length)
  }

  #complete(text: string): void {
    this.#thinking = undefined
    this.#listener.complete(text)
  }

  #takeHeldBack(): string {
    const text = this.#heldBack
    this.#heldBack = ''
    return text
  }
}

/** Also true for a text that is blank so far. */
function mayBecomeOpeningTag(text: string): boolean {
  return '<thinking>'.startsWith(text.trimStart().toLowerCase())
}
