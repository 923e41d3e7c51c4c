interface RetainedLruCacheOptions<Value> {
  maxEntries: number
  /** Of all entries together. */
  maxWeight: number
  onEvict: (value: Value) => void
}

interface Entry<Value> {
  value: Value
  weight: number
  /** How many use it now. */
  retainCount: number
}

/** Like `WeightedLruCache`, but what is in use stays, even over the limits. */
export class RetainedLruCache<Value> {
  readonly #options: RetainedLruCacheOptions<Value>
  /** The latest use at the end. */
  readonly #entries = new Map<string, Entry<Value>>()
  #weight = 0

  constructor(options: RetainedLruCacheOptions<Value>) {
    this.#options = options
  }

  /** Doesn't count as a use. */
  peek(key: string): Value | undefined {
    return this.#entries.get(key)?.value
  }

  /** Each use ends with `release`. */
  acquire(key: string): Value | undefined {
    const entry = this.#entries.get(key)
    if (!entry) return undefined
    entry.retainCount++
    this.#entries.delete(key)
    this.#entries.set(key, entry)
    return entry.value
  }

  /** Answers the value that is there already, if any: then the given one is the caller's to drop. */
  setAndAcquire(key: string, value: Value, weight: number): { value: Value; inserted: boolean } {
    const known = this.acquire(key)
    if (known !== undefined) return { value: known, inserted: false }
    this.#entries.set(key, { value, weight, retainCount: 1 })
    this.#weight += weight
    this.#prune()
    return { value, inserted: true }
  }

  release(key: string): void {
    const entry = this.#entries.get(key)
    if (entry && entry.retainCount > 0) entry.retainCount--
    this.#prune()
  }

  #prune(): void {
    const { maxEntries, maxWeight, onEvict } = this.#options
    for (const [key, { value, weight, retainCount }] of this.#entries) {
      if (this.#entries.size <= maxEntries && this.#weight <= maxWeight) return
      if (retainCount > 0) continue
      this.#entries.delete(key)
      this.#weight -= weight
      onEvict(value)
    }
  }
}
