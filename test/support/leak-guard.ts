/*
 * Copies the environment variables and notes the working folder before the tests, then compares
 * both afterwards. Differences are collected and put right first, and reported together in one
 * error at the end.
 */
import { afterAll, beforeAll, vi } from 'vitest'
import { emptySlots } from '#main/base/slot.ts'

// Test files share processes, so what one leaves behind would break another one later, far from the cause.
let environment: NodeJS.ProcessEnv
let folder: string

beforeAll(() => {
  environment = { ...process.env }
  folder = process.cwd()
})

afterAll(() => {
  // Asked before useRealTimers(), after which the answer would be false.
  const hasFakeTimers = vi.isFakeTimers()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()

  const leaks = emptySlots().map((name) => `the ${name}`)
  if (hasFakeTimers) leaks.push('fake timers')
  for (const name of new Set([...Object.keys(environment), ...Object.keys(process.env)])) {
    const value = environment[name]
    if (process.env[name] === value) continue
    leaks.push(`process.env.${name}`)
    // Assigning undefined would store the string 'undefined', so the variable is deleted instead.
    if (value === undefined) delete process.env[name]
    else process.env[name] = value
  }
  if (process.cwd() !== folder) {
    leaks.push('another working folder')
    process.chdir(folder)
  }
  if (leaks.length > 0) throw new Error(`This file leaves behind: ${leaks.join(', ')}. Undo it in afterEach.`)
})
