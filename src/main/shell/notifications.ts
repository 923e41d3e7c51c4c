/*
 * Shows a system notification and runs its onClick when the user clicks it. Linux is served
 * directly over the session bus, with one connection for each notification that lives as long as
 * it does. Other platforms go through a node-notifier object that is loaded at first use and then
 * shared. Callers wait for nothing, and failures on either path end as one log line.
 */
import type { NotificationCenter, WindowsToaster } from 'node-notifier'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { DesktopShell } from './desktop-shell.ts'
import { openSessionBus } from './session-bus.ts'

const logger = createLogger('Shell')

type Notification = Parameters<DesktopShell['notify']>[0]

const CLICK_LABEL = '打开'

export function notify(notification: Notification): void {
  const show = process.platform === 'linux' ? notifyOnLinux : notifyWithHelper
  show(notification).catch((error) => logger.warn(`无法显示系统通知: ${getErrorMessage(error)}`))
}

/** Done once the notification has gone. */
async function notifyOnLinux({ title, body, onClick }: Notification): Promise<void> {
  const service = 'org.freedesktop.Notifications'
  const path = '/org/freedesktop/Notifications'
  const bus = await openSessionBus()
  try {
    const closed = Promise.withResolvers<void>()
    // A lost connection brings no more signals, so without this the wait below would never end.
    bus.connection.on('close', () => closed.resolve())
    // Subscribing comes before Notify, so that a very quick click or close is not missed.
    await bus.watch(`type='signal',interface='${service}',path='${path}'`)
    // Not awaited yet: the handlers below must be attached first. They await the id themselves, so
    // a signal that overtakes the answer is still matched.
    const shown = bus.invoke<number>({
      destination: service,
      path,
      interface: service,
      member: 'Notify',
      signature: 'susssasa{sv}i',
      body: ['Korvane', 0, '', title, escapeMarkup(body), onClick ? ['default', CLICK_LABEL] : [], {}, -1],
    })
    bus.signals.on(bus.mangle(path, service, 'ActionInvoked'), async ([id]: number[]) => {
      // The subscription also brings signals about other notifications, even those of other
      // programs; the id tells them apart.
      if (id === (await shown)) onClick?.()
    })
    bus.signals.on(bus.mangle(path, service, 'NotificationClosed'), async ([id]: number[]) => {
      if (id === (await shown)) closed.resolve()
    })
    await shown
    // Closing earlier would make the service forget the notification.
    await closed.promise
  } finally {
    await bus.close()
  }
}

let notifier: Promise<NotificationCenter | WindowsToaster> | undefined

async function notifyWithHelper({ title, body, onClick }: Notification): Promise<void> {
  // Keeps the promise, not its result, so that calls made during loading share one notifier and
  // one exit hook.
  notifier ??= loadNotifier()
  const { notify } = await notifier
  // macOS reports clicks only for notifications with a button; Windows reports them always.
  const button = process.platform === 'darwin' &&
    onClick && { actions: [CLICK_LABEL], timeout: false as const }
  await new Promise<void>((resolve, reject) => {
    notify({ title, message: body, ...button }, (error, response) => {
      if (error) return reject(error)
      if (response === 'activate') onClick?.()
      resolve()
    })
  })
}

async function loadNotifier() {
  const { NotificationCenter, WindowsToaster } = await import('node-notifier')
  if (process.platform !== 'darwin') return new WindowsToaster()
  const notifier = new NotificationCenter()
  // A program waits for each click; none may outlive the host.
  process.once('exit', () => notifier.clearAll())
  return notifier
}

/** Linux desktops read the body as markup; a chat name or an error text must not become a link. */
function escapeMarkup(text: string): string {
  // The ampersand must come first. Replaced last, it would turn the "&lt;" made from "<" into
  // "&amp;lt;", and the user would read "&lt;".
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}
