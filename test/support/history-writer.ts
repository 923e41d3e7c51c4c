// Changes two histories at random until it is killed. Tells of every change before it begins and once it has ended.
import { writeSync } from 'node:fs'
import { SessionStore } from '#main/session/session-store.ts'
import { type HistoryChange, makeChange } from './history-changes.ts'

export type HistoryWriterReport = { begins: HistoryChange } | { ended: true }

const pick = (count: number) => Math.floor(Math.random() * count)

function chooseChange(): HistoryChange {
  const [tabId, source] = pick(2) ? ['a', 'b'] : ['b', 'a']
  // The system writes a long text in several steps, between which the process can die.
  const content = `${Date.now()}-${pick(1e9)} ${'长'.repeat(pick(10) ? pick(100) : 50_000)}`
  const chance = pick(100)
  if (chance < 40) return { kind: 'question', tabId, content }
  if (chance < 60) return { kind: 'answer', tabId, content }
  if (chance < 80) return { kind: 'answer-with-file', tabId, content }
  if (chance < 92) return { kind: 'delete', tabId, roundN: 1 + pick(10) }
  if (chance < 96) return { kind: 'copy', tabId, source }
  return { kind: 'clear', tabId }
}

function report(line: HistoryWriterReport): void {
  writeSync(1, `${JSON.stringify(line)}\n`)
}

const store = new SessionStore(process.argv[2] ?? '')
while (true) {
  const change = chooseChange()
  report({ begins: change })
  await makeChange(store, change)
  report({ ended: true })
}
