/*
 * Describes changes to chat histories as plain data and gives each one two meanings. `makeChange`
 * carries it out on a session store, while `predictChange` works out the expected lines without
 * touching any store. A test can run both over the same sequence and compare the results. A new
 * kind therefore needs a case in both switches.
 */
import path from 'node:path'
import { compactFileChanges } from '#main/session/file-change-compaction.ts'
import type { SessionStore } from '#main/session/session-store.ts'
import { getTabHistoryPaths, openTabHistory } from '#main/session/tab-history.ts'
import type { ExecutionStep } from '#types/execution-step.ts'

export type HistoryChange =
  | { kind: 'question' | 'answer' | 'answer-with-file'; tabId: string; content: string }
  | { kind: 'delete'; tabId: string; roundN: number }
  | { kind: 'clear'; tabId: string }
  | { kind: 'copy'; tabId: string; source: string }
  /** Follows answers that changed files, at a time of its own. */
  | { kind: 'compact'; tabId: string }

export interface HistoryLine {
  content: string
  roundN?: number
}

/** By tab id. */
export type Histories = Record<string, HistoryLine[]>

/** A step that wrote one text over another, in a file that all such steps change. */
export function createFileStep(before: string, after: string, createdAt = Date.now()): ExecutionStep {
  // `size` counts UTF-16 units, which equals the bytes only for plain ASCII text.
  const snapshot = (content: string) => ({ exists: true, size: content.length, content })
  const fileChange = {
    id: `change-${createdAt}`,
    toolCallId: 'call',
    filePath: '/x',
    displayPath: '/x',
    status: 'modified' as const,
    before: { ...snapshot(before), modifiedAt: createdAt - 1 },
    after: snapshot(after),
    additions: 1,
    deletions: 1,
    createdAt,
  }
  // The ids come from `createdAt`, so steps made within one millisecond share them unless the
  // caller passes different times.
  return { id: `step-${createdAt}`, toolName: 'write', status: 'success', timestamp: createdAt, fileChange }
}

export async function makeChange(store: SessionStore, change: HistoryChange): Promise<unknown> {
  const { tabId } = change
  const timestamp = Date.now()
  switch (change.kind) {
    case 'question':
      return store.appendMessage(tabId, { role: 'user', content: change.content, timestamp })
    case 'answer':
      return store.appendMessage(tabId, { role: 'assistant', content: change.content, timestamp })
    case 'answer-with-file':
      return store.appendAssistantMessageWithCompaction(tabId, {
        role: 'assistant',
        content: change.content,
        timestamp,
        executionSteps: [createFileStep('before', 'after')],
      })
    case 'delete':
      return store.deleteRound(tabId, change.roundN)
    case 'clear':
      return store.clearSession(tabId)
    case 'copy':
      return store.copySession(change.source, tabId)
    case 'compact':
      // Compaction works on the tab's files directly, beside the store's own methods, so it holds
      // the tab's lock to keep other changes out meanwhile.
      return store.withTabLock(tabId, async () => {
        const folder = store.getSessionStoragePath(tabId)
        const shards = await openTabHistory(getTabHistoryPaths(path.dirname(folder), tabId))
        await compactFileChanges(folder, shards, new Map(), new AbortController().signal)
      })
  }
}

/** What the histories should be afterwards. */
export function predictChange(histories: Histories, change: HistoryChange): Histories {
  const { tabId } = change
  const lines = histories[tabId] ?? []
  // Lines without a round count as 0, and so does an empty history. Rounds 1, 1 and 2 give 2, so
  // the next question opens round 3.
  const highest = Math.max(0, ...lines.map(({ roundN = 0 }) => roundN))
  switch (change.kind) {
    case 'question':
      return { ...histories, [tabId]: [...lines, { content: change.content, roundN: highest + 1 }] }
    case 'answer':
    case 'answer-with-file':
      // An answer joins the latest round. With no round yet, as after a `clear`, it gets round 1.
      return { ...histories, [tabId]: [...lines, { content: change.content, roundN: highest || 1 }] }
    case 'delete':
      // Removes the question and the answers of the round, and the others keep their numbers.
      // Without round 2 of 1 to 3 the next question is still 4, but without round 3 it is 3 again.
      // An unknown round changes nothing.
      return { ...histories, [tabId]: lines.filter(({ roundN }) => roundN !== change.roundN) }
    case 'clear':
      return { ...histories, [tabId]: [] }
    case 'copy':
      // The copy replaces what the target tab held, and an unknown source empties it. Both tabs
      // then share one array, so the cases here build new arrays rather than change one.
      return { ...histories, [tabId]: histories[change.source] ?? [] }
    case 'compact':
      // Compaction may rewrite stored file changes, but no message text or round number.
      return histories
  }
}
