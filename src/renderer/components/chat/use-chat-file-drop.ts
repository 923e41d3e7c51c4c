import { type DragEvent, useState } from 'react'

interface ChatFileDrop {
  /** Files are held above the area. */
  isDragging: boolean
  /** For the element on which they can be dropped. */
  dropHandlers: Record<'onDragEnter' | 'onDragLeave' | 'onDragOver' | 'onDrop', (event: DragEvent) => void>
}

export function useChatFileDrop(onFiles: (files: FileList) => void): ChatFileDrop {
  const [isDragging, setIsDragging] = useState(false)
  const handle = (act: (event: DragEvent) => void) => (event: DragEvent) => {
    // Text can be dropped where the user writes.
    if (!event.dataTransfer.types.includes('Files')) return
    event.preventDefault()
    event.stopPropagation()
    act(event)
  }
  return {
    isDragging,
    dropHandlers: {
      onDragEnter: handle(() => setIsDragging(true)),
      // Moving to an element inside isn't leaving.
      onDragLeave: handle(({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setIsDragging(false)
      }),
      onDragOver: handle(() => {}),
      onDrop: handle(({ dataTransfer }) => {
        setIsDragging(false)
        if (dataTransfer.files.length > 0) onFiles(dataTransfer.files)
      }),
    },
  }
}
