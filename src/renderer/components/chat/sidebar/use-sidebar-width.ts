import { type PointerEvent, useState } from 'react'

const STORAGE_KEY = 'sidebar-width'
const MINIMUM = 121
const MAXIMUM = 220

/** The width in pixels, and the handlers of the edge that the user drags. */
export function useSidebarWidth() {
  const [sidebarWidth, setSidebarWidth] = useState(readWidth)
  const edge = {
    onPointerDown({ currentTarget, pointerId }: PointerEvent) {
      currentTarget.setPointerCapture(pointerId)
    },
    onPointerMove({ currentTarget, pointerId, clientX }: PointerEvent) {
      // The sidebar begins at the window's left edge.
      if (currentTarget.hasPointerCapture(pointerId)) setSidebarWidth(limitWidth(clientX))
    },
    onLostPointerCapture() {
      localStorage.setItem(STORAGE_KEY, `${sidebarWidth}`)
    },
  }
  return { sidebarWidth, edge }
}

function readWidth(): number {
  return limitWidth(Number.parseInt(localStorage.getItem(STORAGE_KEY) ?? '', 10) || MAXIMUM)
}

function limitWidth(width: number): number {
  return Math.round(Math.min(Math.max(width, MINIMUM), MAXIMUM))
}
