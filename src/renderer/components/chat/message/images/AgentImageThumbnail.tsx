/*
 * Turns an address that an agent wrote into a path, has the file read through the tab and shows
 * the picture, a loading line or the failure.
 */
import { normalizeAgentFilePath } from '#renderer/agent-files/agent-file-path.ts'
import { LocalImage } from './LocalImage.tsx'
import { useImageData } from './use-image-data.ts'
import './message-image.css'

interface AgentImageThumbnailProps {
  /** As the agent wrote it. */
  src: string
  alt?: string
  tabId: string
}

/** An image file in an answer. */
export function AgentImageThumbnail({ src, alt = '', tabId }: AgentImageThumbnailProps) {
  const path = normalizeAgentFilePath(src)
  const { data, error } = useImageData(path, tabId)
  if (data) return <LocalImage path={path} data={data} alt={alt || '图片'} caption={alt} />
  // Only `undefined` means that it is still being read. An empty error is a failure without a
  // reason.
  if (error === undefined) return <div className="message-image-state">加载中...</div>
  return <div className="message-image-state error">[图片加载失败: {error || '图片加载失败'}]</div>
}
