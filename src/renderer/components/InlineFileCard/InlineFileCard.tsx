/*
 * Draws one file as a pressable row with an icon, its name, what was done to it and its line
 * counts. useFileActions supplies both the attributes that make the row a button and the context
 * menu, which is rendered beside the row and not inside it. The counts come from changeSummary
 * alone, and the row goes without them when there is none.
 */
import { FilePen, FilePlus } from 'lucide-react'
import { getFileName } from '#renderer/agent-files/agent-file-path.ts'
import { AgentOutputContextTooltip } from '#renderer/components/AgentOutputContextTooltip/AgentOutputContextTooltip.tsx'
import { FileChangeStats } from '#renderer/components/FileChangeStats/FileChangeStats.tsx'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { requestFilePreview } from '#renderer/state/page-events.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { FileMarkerAction } from '#shared/file-change-marker.ts'
import type { FileChangeSummary } from '#shared/file-change-summary.ts'
import type { FileChange } from '#types/file-change.ts'
import { useFileActions } from './use-file-actions.tsx'

const TEXTS = {
  zh: { write: '已新建', edit: '已修改' },
  en: { write: 'Created', edit: 'Modified' },
}

interface InlineFileCardProps {
  action: FileMarkerAction
  filePath: string
  fileChange?: FileChange
  changeSummary?: FileChangeSummary
}

/** A file that an answer created or changed. */
export function InlineFileCard({ action, filePath, fileChange, changeSummary }: InlineFileCardProps) {
  const texts = TEXTS[useLanguage()]
  const { attributes, menu } = useFileActions(filePath, () => requestFilePreview(filePath))
  // A recorded change outranks the marker: an 'edit' marker whose change has status 'added' shows
  // as 'write'. Any other status, 'deleted' included, shows as 'edit'. The result picks the icon,
  // the text and the class name.
  const shownAction = fileChange ? (fileChange.status === 'added' ? 'write' : 'edit') : action
  return (
    <>
      <AgentOutputContextTooltip action="preview" filePath={filePath}>
        <div {...attributes} className={`inline-file-card ${shownAction}`}>
          <Icon icon={shownAction === 'write' ? FilePlus : FilePen} />
          <span className="name truncate">{getFileName(filePath)}</span>
          <span className="meta">{texts[shownAction]}</span>
          <FileChangeStats summary={changeSummary} />
        </div>
      </AgentOutputContextTooltip>
      {menu}
    </>
  )
}
