/** A hidden page gets no frames, so then a timer makes the changes. */
const LONGEST_WAIT = 250

/** Changes that are made together in the next frame, in the order in which they came. */
export class FrameQueue {
  #changes: (() => void)[] = []
  #frame = 0
  #timer: ReturnType<typeof setTimeout> | undefined

  push(change: () => void): void {
    if (this.#changes.push(change) > 1) return
    this.#frame = requestAnimationFrame(() => this.flush())
    this.#timer = setTimeout(() => this.flush(), LONGEST_WAIT)
  }

  /** Makes all changes now. */
  flush(): void {
    const changes = this.#changes
    this.clear()
    for (const change of changes) change()
  }

  /** Forgets the changes. */
  clear(): void {
    this.#changes = []
    cancelAnimationFrame(this.#frame)
    clearTimeout(this.#timer)
  }
}
