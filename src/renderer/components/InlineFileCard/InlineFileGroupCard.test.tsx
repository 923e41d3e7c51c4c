/*
 * Renders a group card from five markers and checks which files it lists, in which order and with
 * which action and counts. The bridge is stubbed so that a path with 'secret' in it is refused. A
 * press on a row is then followed to the page event that it sends.
 */
import { expect, it, vi } from 'vitest'
import { onPageEvent } from '#renderer/state/page-events.ts'
import type { FileChangeMarker } from '#shared/file-change-marker.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange, FileChangeStatus } from '#types/file-change.ts'
import { InlineFileGroupCard } from './InlineFileGroupCard.tsx'

function makeChange(filePath: string, status: FileChangeStatus): FileChange {
  const snapshot = { exists: true, size: 1 }
  const [additions, deletions] = [3, 1]
  return {
    ...{ id: filePath, toolCallId: 's', filePath, displayPath: filePath, status, createdAt: 1 },
    ...{ before: snapshot, after: snapshot, additions, deletions },
  }
}

const makeStep = (id: string, ...fileChanges: FileChange[]): [string, ExecutionStep] => [
  id,
  { id, toolName: 'write', status: 'success', timestamp: 1, fileChanges },
]

it('shows each changed file once, unless it can’t be shown any more', async () => {
  const fileDrawerCheckFile = vi.fn(async (path: string) => ({
    success: true as const,
    allowed: !path.includes('secret'),
    isFile: true,
  }))
  stubBridge({ fileDrawerCheckFile })
  const added = makeChange('/work/added.txt', 'added')
  const deleted = makeChange('/work/deleted.txt', 'deleted')
  const fileChanges = [added, deleted]
  const files: FileChangeMarker[] = [
    { action: 'edit', stepId: 'one', filePath: 'added.txt' },
    { action: 'write', filePath: '/work/plain.txt' },
    { action: 'write', stepId: 'two', filePath: '/work/deleted.txt' },
    { action: 'write', filePath: '/work/secret.txt' },
    { action: 'edit', filePath: '/work/plain.txt' },
  ]
  const page = await renderPage(
    <InlineFileGroupCard
      files={files}
      stepLookup={new Map([makeStep('one', added), makeStep('two', added, deleted)])}
      fileChanges={fileChanges}
      tabId="a"
    />,
  )
  // added.txt shows as new although its marker says 'edit', since the change of step 'one' has
  // status 'added'. plain.txt keeps its first place but takes the action of its last marker, and
  // has no counts because no change names it.
  await expect.poll(page.text).toBe('最近文件3added.txt已新建+3-1plain.txt已修改deleted.txt已修改+3-1')
  // Five markers name four different paths, as plain.txt comes twice. The refused secret.txt is
  // tested like the others.
  expect(fileDrawerCheckFile).toHaveBeenCalledTimes(4)

  const preview = vi.fn()
  const end = onPageEvent('korvane:open-recent-file', preview)
  await page.click('plain.txt已修改')
  // The row shows only the file's name, but the event carries the full path.
  expect(preview).toHaveBeenCalledWith({ filePath: '/work/plain.txt' })
  end()
})
