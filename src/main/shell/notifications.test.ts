/*
 * Tests notifications on Linux over a real session bus, with a small service in the place of the
 * desktop's. The service records each notification with its sender, which lets the tests follow
 * the connection behind it. Signals are sent by hand to play the user's click and the closing.
 */
import { defineInterface, type MessageBus } from 'dbus-native'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { provideSessionBus } from '#test/support/session-bus.ts'
import { notify } from './notifications.ts'

const SERVICE = 'org.freedesktop.Notifications'
const PATH = '/org/freedesktop/Notifications'

describe.runIf(process.platform === 'linux')('on Linux', () => {
  const sessionBus = provideSessionBus()
  const shown: { title: string; body: string; sender?: string }[] = []
  let desktop: MessageBus

  beforeEach(() => {
    desktop = sessionBus.connect()
  })
  afterEach(() => {
    // Emptying the list also restarts the ids, which are derived from its length.
    shown.length = 0
    vi.restoreAllMocks()
  })

  /** Stands in for the desktop's notification service; the first notification has the id 1. */
  async function startService() {
    const service = defineInterface({
      name: SERVICE,
      methods: {
        Notify: {
          in: {
            application: 's',
            replaces: 'u',
            icon: 's',
            title: 's',
            body: 's',
            actions: 'as',
            hints: 'a{sv}',
            timeout: 'i',
          },
          out: { id: 'u' },
          // push returns the new length, and that becomes the id: 1 for the first notification, 2
          // for the second.
          handler: ({ title, body }, { sender }) => shown.push({ title, body, sender }),
        },
      },
    })
    await desktop.export(PATH, service)
    await desktop.ownName(SERVICE)
  }

  test('a click reaches only the notification that was clicked, and texts are no markup', async () => {
    await startService()
    const clicks: string[] = []
    notify({ title: 'a', body: '<a href="http://x">A & B</a>', onClick: () => clicks.push('a') })
    // The second notification is sent only after the first has arrived, so that 'a' surely has id
    // 1 and 'b' id 2.
    await vi.waitFor(() => expect(shown).toHaveLength(1), { interval: 5 })
    notify({ title: 'b', body: '', onClick: () => clicks.push('b') })
    await vi.waitFor(() => expect(shown).toHaveLength(2), { interval: 5 })
    expect(shown[0]?.body).toBe('&lt;a href="http://x"&gt;A &amp; B&lt;/a&gt;')

    // Both connections watch the same path and interface, so both receive this click on id 2; only
    // 'b' may react.
    desktop.sendSignal(PATH, SERVICE, 'ActionInvoked', 'us', [2, 'default'])
    for (const id of [1, 2]) desktop.sendSignal(PATH, SERVICE, 'NotificationClosed', 'uu', [id, 2])
    // Each closes its connection once its notification has gone.
    for (const { sender = '' } of shown) {
      // A connection's unique name loses its owner when it closes, so this shows that notify
      // cleaned up.
      await vi.waitFor(async () => expect(await desktop.nameHasOwner(sender)).toBe(false), { interval: 5 })
    }
    expect(clicks).toEqual(['b'])
  })

  // startService is not called here, so nobody answers to the service's name.
  test('without a notification service there is one log line', async () => {
    const log = vi.spyOn(console, 'warn').mockReturnValue()
    notify({ title: 'a', body: 'b' })
    await vi.waitFor(() => expect(log).toHaveBeenCalledOnce(), { interval: 5 })
  })
})
