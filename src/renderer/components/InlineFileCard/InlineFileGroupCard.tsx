/*
 * Turns the file markers of an answer into a list of cards. resolveFileCards merges them into one
 * entry per file, usePreviewablePaths tests the paths of the entries asynchronously, and only
 * entries whose path passed are drawn, so nothing shows before the first answers arrive.
 * isSameFileGroup tells memo when a render can be skipped.
 */
import { memo, useEffect, useMemo, useState } from 'react'
import { checkPreviewableFile } from '#renderer/agent-files/previewable-file.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { getStepFileChanges } from '#shared/file-change.ts'
import type { FileChangeMarker } from '#shared/file-change-marker.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange } from '#types/file-change.ts'
import { resolveFileCards } from './file-card-entry.ts'
import { InlineFileCard } from './InlineFileCard.tsx'
import './inline-file-card.css'

const TITLE = { zh: '最近文件', en: 'Recent files' }

interface InlineFileGroupCardProps {
  files: FileChangeMarker[]
  stepLookup: Map<string, ExecutionStep>
  /** The changes of the whole conversation. */
  fileChanges: FileChange[]
  tabId: string
}

/** The files that an answer changed at one place of its text, but for those that can't be shown any more. */
export const InlineFileGroupCard = memo(function InlineFileGroupCard({
  files,
  stepLookup,
  fileChanges,
  tabId,
}: InlineFileGroupCardProps) {
  const title = TITLE[useLanguage()]
  const entries = useMemo(
    () => resolveFileCards(files, stepLookup, fileChanges),
    [files, stepLookup, fileChanges],
  )
  const previewablePaths = usePreviewablePaths(
    entries.map((entry) => entry.resolvedFilePath),
    tabId,
  )
  const shown = entries.filter((entry) => previewablePaths.has(entry.resolvedFilePath))
  if (shown.length === 0) return null
  return (
    <div className="work inline-file-group">
      <div className="head">
        {title}
        <span className="badge">{shown.length}</span>
      </div>
      {shown.map(({ resolvedFilePath, action, fileChange, changeSummary }) => (
        <InlineFileCard
          key={resolvedFilePath}
          filePath={resolvedFilePath}
          action={action}
          fileChange={fileChange}
          changeSummary={changeSummary}
        />
      ))}
    </div>
  )
}, isSameFileGroup)

/** While other paths are tested, those that were found before stay. */
function usePreviewablePaths(paths: string[], tabId: string): Set<string> {
  const [previewable, setPreviewable] = useState(new Set<string>())
  // The array is new at each render, so the effect depends on one string instead. A file path
  // can't contain the NUL character, which lets the split below give back the same paths.
  const joined = paths.join('\0')
  useEffect(() => {
    // The cleanup clears this when the paths or the tab change or the card goes, so that late
    // answers to an older question can't replace newer ones.
    let isCurrent = true
    const tested = joined.split('\0')
    // The answers keep the order of the paths, which the filter by index relies on. If one test
    // rejects, the error is logged and the earlier set stays.
    Promise.all(tested.map((path) => checkPreviewableFile(path, tabId))).then((answers) => {
      if (isCurrent) setPreviewable(new Set(tested.filter((_, index) => answers[index])))
    }, console.error)
    return () => {
      isCurrent = false
    }
  }, [joined, tabId])
  return previewable
}

/**
 * Returning true skips the render. fileChanges is compared by identity, so a changed list must
 * come as a new array. stepLookup may be another map: only the changes of the steps that the
 * markers name count.
 */
function isSameFileGroup(before: InlineFileGroupCardProps, after: InlineFileGroupCardProps): boolean {
  return (
    before.fileChanges === after.fileChanges &&
    before.tabId === after.tabId &&
    before.files.length === after.files.length &&
    after.files.every((file, index) => {
      const old = before.files[index]
      return (
        file.action === old?.action &&
        file.filePath === old.filePath &&
        file.stepId === old.stepId &&
        listChanges(before.stepLookup.get(file.stepId ?? '')) ===
          listChanges(after.stepLookup.get(file.stepId ?? ''))
      )
    })
  )
}

/**
 * Writes a step's changes as text, so that equal contents match even in new objects. A missing
 * step and one without changes give the same result. Line counts can stay out, as the cards take
 * them from fileChanges.
 */
function listChanges(step: ExecutionStep | undefined): string {
  const changes = step ? getStepFileChanges(step) : []
  return changes.map(({ id, filePath, status }) => `${id}:${filePath}:${status}`).join('|')
}
