// Runs one search in a thread of its own: a regular expression can take any time, and ends only with its thread.
import { parentPort, workerData } from 'node:worker_threads'
import { searchFolders } from './built-in-search.ts'
import { searchWithProgram } from './search-program.ts'
import type { SearchTask } from './search-request.ts'

const { engine, request }: SearchTask = workerData
parentPort?.postMessage(engine === 'node' ? searchFolders(request) : await searchWithProgram(engine, request))
