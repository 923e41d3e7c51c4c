import { type MouseEvent, useEffect, useState } from 'react'

const STORAGE_KEY = 'sidebar-width'
const MINIMUM = 121
const MAXIMUM = 220

/** The width in pixels, which the user drags. */
export function useSidebarWidth() {
  const [sidebarWidth, setSidebarWidth] = useState(readWidth)
  const [isSidebarDragging, setIsSidebarDragging] = useState(false)

  useEffect(() => {
    if (!isSidebarDragging) return
    const end = new AbortController()
    const { signal } = end
    // The sidebar begins at the window's left edge.
    document.addEventListener('mousemove', ({ clientX }) => setSidebarWidth(limitWidth(clientX)), { signal })
    document.addEventListener('mouseup', () => setIsSidebarDragging(false), { signal })
    return () => end.abort()
  }, [isSidebarDragging])
  useEffect(() => {
    if (!isSidebarDragging) localStorage.setItem(STORAGE_KEY, `${sidebarWidth}`)
  }, [isSidebarDragging, sidebarWidth])

  const handleSidebarDragStart = (event: MouseEvent) => {
    event.preventDefault()
    setIsSidebarDragging(true)
  }
  return { sidebarWidth, isSidebarDragging, handleSidebarDragStart }
}

function readWidth(): number {
  return limitWidth(Number.parseInt(localStorage.getItem(STORAGE_KEY) ?? '', 10) || MAXIMUM)
}

function limitWidth(width: number): number {
  return Math.round(Math.min(Math.max(width, MINIMUM), MAXIMUM))
}
