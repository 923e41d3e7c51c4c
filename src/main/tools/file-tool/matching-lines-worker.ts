// Tests lines in a thread of its own: a regular expression can take any time, and ends only with its thread.
import { parentPort, workerData } from 'node:worker_threads'
import { findMatchingLines } from './matching-lines.ts'

parentPort?.postMessage(findMatchingLines(workerData))
