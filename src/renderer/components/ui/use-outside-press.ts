import { useEffect } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'

/** Tells of each press of the mouse elsewhere while something is open. */
export function useOutsidePress(isOpen: boolean, isInside: (target: Element) => boolean, close: () => void) {
  const latest = useLatest({ isInside, close })
  useEffect(() => {
    if (!isOpen) return
    const check = ({ target }: MouseEvent) => {
      if (!latest.current.isInside(target as Element)) latest.current.close()
    }
    document.addEventListener('mousedown', check, true)
    return () => document.removeEventListener('mousedown', check, true)
  }, [isOpen, latest])
}
