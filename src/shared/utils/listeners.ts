/** Those who want to hear of one kind of event. */
export class Listeners<Values extends unknown[] = []> {
  readonly #entries = new Set<{ listener: (...values: Values) => void }>()

  /** Answers the function that removes the listener again. */
  add(listener: (...values: Values) => void): () => void {
    const entry = { listener }
    this.#entries.add(entry)
    return () => {
      this.#entries.delete(entry)
    }
  }

  call(...values: Values): void {
    for (const { listener } of [...this.#entries]) listener(...values)
  }
}
