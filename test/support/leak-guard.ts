import { afterAll, beforeAll, vi } from 'vitest'

// Test files share a process, so whatever one leaves behind breaks another one later, far from its cause.
let environment: NodeJS.ProcessEnv
let folder: string

beforeAll(() => {
  environment = { ...process.env }
  folder = process.cwd()
})

afterAll(() => {
  const names = new Set([...Object.keys(environment), ...Object.keys(process.env)])
  const leaks = [...names]
    .filter((name) => process.env[name] !== environment[name])
    .map((name) => `process.env.${name}`)
  if (process.cwd() !== folder) leaks.push('the working folder')
  if (vi.isFakeTimers()) leaks.push('fake timers')

  for (const name of names) {
    if (environment[name] === undefined) delete process.env[name]
    else process.env[name] = environment[name]
  }
  process.chdir(folder)
  vi.useRealTimers()
  if (leaks.length > 0)
    throw new Error(`This test file leaves changed: ${leaks.join(', ')}. Restore it in afterEach.`)
})
