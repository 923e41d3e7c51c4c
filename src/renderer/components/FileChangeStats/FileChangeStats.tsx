import type { FileChangeSummary } from '#shared/file-change-summary.ts'
import './file-change-stats.css'

interface FileChangeStatsProps {
  summary?: Pick<FileChangeSummary, 'additions' | 'deletions'>
  /** For dense lists. */
  compact?: boolean
}

/** How many lines of a file were added and deleted. */
export function FileChangeStats({ summary, compact = false }: FileChangeStatsProps) {
  if (!summary) return null
  const { additions, deletions } = summary
  return (
    <span
      className={`file-change-stats ${compact ? 'compact' : ''}`}
      role="img"
      aria-label={`+${additions} -${deletions}`}
    >
      <ins>+{additions}</ins>
      <del>-{deletions}</del>
    </span>
  )
}
