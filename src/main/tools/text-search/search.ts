import { readProgramOutput } from '#main/base/program-output.ts'
import { runInThread } from '#main/base/run-in-thread.ts'
import { searchWithProgram } from './search-program.ts'
import type { SearchEngine, SearchOutcome, SearchRequest, SearchTask } from './search-request.ts'

const PROBE_TIMEOUT = 5_000
const SEARCH_WORKER = new URL('./search-worker.ts', import.meta.url)

/** The engine to begin with. */
export function resolveTextSearchEngine(
  configuredEngine = process.env.KORVANE_TEXT_SEARCH_ENGINE,
  regex = false,
): SearchEngine {
  const configured = configuredEngine?.trim().toLowerCase()
  if (configured === 'rg' || configured === 'grep' || configured === 'node') return configured
  // The programs have grammars of their own for regular expressions.
  return regex ? 'node' : 'rg'
}

/** Goes on to the next engine when one isn't there. */
export async function search(
  request: SearchRequest,
  signal?: AbortSignal,
  engine = resolveTextSearchEngine(undefined, request.regex),
): Promise<SearchOutcome> {
  if (engine === 'grep' && !(await hasFullGrep())) return search(request, signal, 'node')
  const task: SearchTask = { engine, request }
  const outcome =
    engine === 'node' || request.regex
      ? await runInThread<SearchOutcome | undefined>(SEARCH_WORKER, task, signal)
      : await searchWithProgram(engine, request, signal)
  return outcome ?? search(request, signal, engine === 'rg' ? 'grep' : 'node')
}

/** The small ones of some systems know neither this option nor the others that are needed. */
async function hasFullGrep(): Promise<boolean> {
  return readProgramOutput('grep', ['--version'], { timeout: PROBE_TIMEOUT }).then(
    () => true,
    () => false,
  )
}
