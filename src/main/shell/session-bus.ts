import path from 'node:path'
import type { MessageBus } from 'dbus-native'

/**
 * Connects to the bus on which a Linux desktop offers its services; rejects where there is none. A service forgets
 * its caller's icons and notifications when the connection is closed.
 */
export async function openSessionBus(environment = process.env): Promise<MessageBus> {
  const busAddress =
    environment.DBUS_SESSION_BUS_ADDRESS ||
    (environment.XDG_RUNTIME_DIR && `unix:path=${path.join(environment.XDG_RUNTIME_DIR, 'bus')}`)
  if (!busAddress) throw new Error('没有桌面会话总线（D-Bus）')

  const { createClient } = await import('dbus-native')
  const bus = createClient({ busAddress, timeout: 5000 })
  // Calls that are under way fail by themselves.
  bus.connection.on('error', () => {})
  try {
    await bus.getId()
  } catch (cause) {
    await bus.close()
    throw new Error(`桌面会话总线（D-Bus）没有响应: ${busAddress}`, { cause })
  }
  return bus
}
