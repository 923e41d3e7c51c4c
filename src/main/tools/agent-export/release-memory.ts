import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/**
 * For the end of a thread that has used much. What it leaves is given back by the host's own thread, seconds later and
 * all at once, and everything stands still meanwhile.
 */
export function releaseMemory(): void {
  setFlagsFromString('--expose-gc')
  const collectGarbage = runInNewContext('gc')
  collectGarbage({ type: 'major', flavor: 'last-resort' })
}
