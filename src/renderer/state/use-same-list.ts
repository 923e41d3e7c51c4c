import { useRef } from 'react'

/** The list of the drawing before, as long as it holds the same things, so that nothing is redrawn for it. */
export function useSameList<Entry>(list: Entry[]): Entry[] {
  const known = useRef(list)
  const isSame =
    known.current.length === list.length && known.current.every((entry, index) => entry === list[index])
  if (!isSame) known.current = list
  return known.current
}
