import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'

/** What programs get to clean up behind themselves. */
const PATIENCE = 2000

/** Process groups that must not outlive the host. */
const heldGroups = new Set<number>()
process.on('exit', () => sendSignal(heldGroups, 'SIGKILL'))

export function holdGroup(leader: number): void {
  heldGroups.add(leader)
}

/** What is left of the group may go on, as in a terminal. */
export function releaseGroup(leader: number): void {
  heldGroups.delete(leader)
}

/** Ends a command with all that it has started. */
export function endGroup(leader: number): void {
  if (process.platform === 'win32') {
    heldGroups.delete(leader)
    sendSignal([leader], 'SIGKILL')
    return
  }
  const groups = findGroups(leader)
  for (const group of groups) heldGroups.add(group)
  sendSignal(groups, 'SIGTERM')
  setTimeout(() => {
    sendSignal(groups, 'SIGKILL')
    for (const group of groups) heldGroups.delete(group)
  }, PATIENCE)
}

function sendSignal(groups: Iterable<number>, signal: NodeJS.Signals): void {
  for (const group of groups) {
    try {
      if (process.platform === 'win32') spawnSync('taskkill', ['/pid', `${group}`, '/t', '/f'])
      else process.kill(-group, signal)
    } catch {
      // It has ended.
    }
  }
}

/** Programs such as `timeout` leave the group in which they were started. */
function findGroups(leader: number): Set<number> {
  const processes = listProcesses()
  const family = new Set([leader])
  const groups = new Set([leader])
  for (let known = 0; known < family.size; ) {
    known = family.size
    for (const { id, parent, group } of processes) {
      if (!family.has(parent) && !groups.has(group)) continue
      family.add(id)
      groups.add(group)
    }
  }
  return groups
}

interface ListedProcess {
  id: number
  parent: number
  group: number
}

function listProcesses(): ListedProcess[] {
  const rows =
    process.platform === 'linux'
      ? readdirSync('/proc')
          .filter((name) => /^\d+$/.test(name))
          .map((id) => `${id} ${readParentAndGroup(id)}`)
      : spawnSync('ps', ['-A', '-o', 'pid=,ppid=,pgid='], { encoding: 'utf8' }).stdout.split('\n')
  return rows.map((row) => {
    const [id = 0, parent = 0, group = 0] = row.trim().split(/\s+/).map(Number)
    return { id, parent, group }
  })
}

/** They are its first numbers. */
function readParentAndGroup(id: string): string {
  try {
    // Behind the program's name, which may hold anything, and the state.
    return readFileSync(`/proc/${id}/stat`, 'utf8').replace(/^.*\) \S /s, '')
  } catch {
    return ''
  }
}
