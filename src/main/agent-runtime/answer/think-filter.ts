import { CLOSING_TAG, OPENING_TAG } from '#shared/utils/think-tags.ts'

const OPENING = new RegExp(`^${OPENING_TAG}`, 'i')
const CLOSING = new RegExp(CLOSING_TAG, 'i')
/** Nobody writes a longer tag; what is longer isn't kept in wait of its end. */
const MAX_TAG_LENGTH = 100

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
  /** The white space that a turn began with, and what may become an opening tag behind it. */
  #leadingSpace = ''
  #tagStart = ''
  #mayStart = true
  /** The text of the open thinking phase, and its end, where a closing tag may have begun. */
  #thinking: string | undefined
  #thinkingEnd = ''

  constructor(listener: ThinkingListener) {
    this.#listener = listener
  }

  /** Answers the part of the answer that is certain by now. */
  processThinkingDelta(delta: string): string {
    let input = delta
    let visible = ''
    while (input) {
      if (this.#thinking !== undefined) {
        input = this.#think(input)
        continue
      }
      if (!this.#mayStart) return visible + input

      const text = this.#tagStart + input
      this.#tagStart = text.trimStart()
      this.#leadingSpace += text.slice(0, text.length - this.#tagStart.length)
      const tag = OPENING.exec(this.#tagStart)?.[0]
      if (tag) {
        input = this.#tagStart.slice(tag.length)
        visible += this.#leadingSpace
        this.#leadingSpace = this.#tagStart = ''
        this.#thinking = this.#thinkingEnd = ''
        this.#listener.begin()
        continue
      }
      if ('<thinking>'.startsWith(this.#tagStart.toLowerCase())) return visible
      this.#mayStart = false
      return visible + this.#takeHeldBack()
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
  #think(input: string): string {
    const thinking = this.#thinking + input
    // What came before can't hold the tag: searching it again at every piece would take longer and longer.
    const end = this.#thinkingEnd + input
    const tag = CLOSING.exec(end)
    if (tag) {
      this.#complete(thinking.slice(0, thinking.length - end.length + tag.index))
      return end.slice(tag.index + tag[0].length)
    }
    const tagStart = end.lastIndexOf('<')
    this.#thinkingEnd = tagStart !== -1 && end.length - tagStart < MAX_TAG_LENGTH ? end.slice(tagStart) : ''
    this.#thinking = thinking
    this.#listener.progress(thinking)
    return ''
  }

  #complete(text: string): void {
    this.#thinking = undefined
    this.#listener.complete(text)
  }

  #takeHeldBack(): string {
    const text = this.#leadingSpace + this.#tagStart
    this.#leadingSpace = this.#tagStart = ''
    return text
  }
}
