/*
 * Starts a fresh message broker on a socket in a temporary folder before each test, and names its
 * address in the environment. Afterwards the clients close before their broker, and the folder
 * goes last.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createBroker, createClient, type DBusBroker, type MessageBus } from 'dbus-native'
import { afterEach, beforeEach, vi } from 'vitest'

/** Gives every test of the suite a desktop session bus of its own; `connect` joins it as another program would. */
export function provideSessionBus(): { connect(): MessageBus } {
  const programs: MessageBus[] = []
  let folder: string
  let broker: DBusBroker
  let busAddress: string

  beforeEach(async () => {
    folder = mkdtempSync(path.join(tmpdir(), 'korvane-bus-'))
    broker = createBroker()
    busAddress = await new Promise((resolve, reject) => {
      broker.listen({ socket: path.join(folder, 'bus') }, (error, address) =>
        error ? reject(error) : resolve(address),
      )
    })
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', busAddress)
  })
  afterEach(async () => {
    vi.unstubAllEnvs()
    // `splice(0)` also empties the list, so the next test doesn't close these clients again.
    await Promise.all(programs.splice(0).map((bus) => bus.close()))
    await new Promise<void>((resolve) => broker.close(resolve))
    rmSync(folder, { recursive: true })
  })

  return {
    connect() {
      // The address is known only once the setup hook has run, so connect within a test.
      const bus = createClient({ busAddress })
      programs.push(bus)
      return bus
    },
  }
}
