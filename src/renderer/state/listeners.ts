/** Those who want to hear of something. */
export class Listeners<Values extends unknown[] = []> {
  readonly #listeners = new Set<{ call: (...values: Values) => void }>()

  /** Answers the function that removes the listener again. */
  add(call: (...values: Values) => void): () => void {
    const listener = { call }
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }

  notify(...values: Values): void {
    for (const { call } of [...this.#listeners]) call(...values)
  }
}
