export interface Slot<Value> {
  get(): Value | undefined
  /** Closes the value that was there before. */
  set(value: Value | undefined): void
}

const slots = new Map<string, Slot<unknown>>()

/** Holds something that exists once in the whole process. Tests name and empty what is left in these slots. */
export function createSlot<Value>(name: string, close?: (value: Value) => void): Slot<Value> {
  if (slots.has(name)) throw new Error(`There are two slots named ${name}.`)
  let current: Value | undefined
  const slot: Slot<Value> = {
    get: () => current,
    set: (value) => {
      const previous = current
      current = value
      if (previous !== undefined && previous !== value) close?.(previous)
    },
  }
  slots.set(name, slot as Slot<unknown>)
  return slot
}

/** Empties every slot and answers the names of those that held something. For tests. */
export function emptySlots(): string[] {
  const filled = [...slots].filter(([, slot]) => slot.get() !== undefined)
  for (const [, slot] of filled) slot.set(undefined)
  return filled.map(([name]) => name)
}
