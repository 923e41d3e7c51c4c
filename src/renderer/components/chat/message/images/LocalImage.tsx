import { useState } from 'react'
import { openImage } from '#renderer/agent-files/open-agent-file.ts'
import { AgentOutputContextTooltip } from '#renderer/components/AgentOutputContextTooltip/AgentOutputContextTooltip.tsx'
import { openMenuAtPointer } from '#renderer/components/InlineFileCard/use-file-actions.tsx'
import { ImageContextMenu } from './ImageContextMenu.tsx'

interface LocalImageProps {
  path: string
  /** Its content as a `data:` address. */
  data: string
  alt: string
  caption?: string
  /** Under which it is saved. */
  fileName?: string
}

/** An image file that has been read: a press enlarges it, the right button opens its menu. */
export function LocalImage({ path, data, alt, caption, fileName }: LocalImageProps) {
  const [menuAt, setMenuAt] = useState<{ x: number; y: number }>()
  return (
    <figure className="message-image">
      <AgentOutputContextTooltip action="enlarge" filePath={path}>
        <button type="button" onClick={() => openImage(path, data)} {...openMenuAtPointer(setMenuAt)}>
          <img src={data} alt={alt} loading="lazy" />
        </button>
      </AgentOutputContextTooltip>
      {caption && <figcaption>{caption}</figcaption>}
      {menuAt && (
        <ImageContextMenu
          {...menuAt}
          imageData={data}
          filePath={path}
          fileName={fileName}
          onClose={() => setMenuAt(undefined)}
        />
      )}
    </figure>
  )
}
