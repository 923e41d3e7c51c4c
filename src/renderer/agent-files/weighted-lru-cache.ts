interface WeightedLruCacheOptions<Value> {
  maxEntries: number
  /** Of all entries together. */
  maxWeight: number
  getWeight: (value: Value, key: string) => number
}

/** Forgets what was used least recently while its entries are too many or too heavy. */
export class WeightedLruCache<Value> {
  readonly #options: WeightedLruCacheOptions<Value>
  /** The latest use at the end. */
  readonly #entries = new Map<string, Value>()
  #weight = 0

  constructor(options: WeightedLruCacheOptions<Value>) {
    this.#options = options
  }

  get(key: string): Value | undefined {
    const value = this.#entries.get(key)
    if (value === undefined) return undefined
    this.#entries.delete(key)
    this.#entries.set(key, value)
    return value
  }

  /** Doesn't count as a use. */
  has(key: string): boolean {
    return this.#entries.has(key)
  }

  set(key: string, value: Value): void {
    const { maxEntries, maxWeight, getWeight } = this.#options
    this.#delete(key)
    this.#entries.set(key, value)
    this.#weight += getWeight(value, key)
    for (const oldest of this.#entries.keys()) {
      if (this.#entries.size <= maxEntries && this.#weight <= maxWeight) return
      this.#delete(oldest)
    }
  }

  #delete(key: string): void {
    const value = this.#entries.get(key)
    if (value !== undefined) this.#weight -= this.#options.getWeight(value, key)
    this.#entries.delete(key)
  }
}
