import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { defineInterface } from 'dbus-native'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { provideSessionBus } from '#test/support/session-bus.ts'
import { createStatusNotifierTray } from './status-notifier-tray.ts'
import { createTray } from './tray.ts'
import { createProgramTray } from './tray-program.ts'

let root: string

beforeEach(() => {
  root = mkdtempSync(path.join(tmpdir(), 'korvane-tray-'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(root, { recursive: true })
})

function trayOptions() {
  const icon = path.join(root, 'icon.png')
  // An empty file will do: the bus is given just its path, and the program's tray reads a PNG's
  // size on Windows alone, where those tests are skipped.
  writeFileSync(icon, '')
  const show = vi.fn()
  const quit = vi.fn()
  // The underscore shows that labels are escaped for the bus and left alone for the program. The
  // separator takes up a number too, so the last item is id 3 on the bus and index 2 for the
  // program.
  const menu = [{ label: '显示_窗口', onClick: show }, 'separator' as const, { label: '退出', onClick: quit }]
  return { icon, tooltip: 'Korvane', menu, onClick: vi.fn(), show, quit }
}

describe('on the session bus', () => {
  const sessionBus = provideSessionBus()

  /** Stands in for a desktop's panel; answers the bus names of the icons that register with it. */
  async function startPanel() {
    const bus = sessionBus.connect()
    const registered: string[] = []
    const watcher = defineInterface({
      name: 'org.kde.StatusNotifierWatcher',
      properties: { IsStatusNotifierHostRegistered: { type: 'b', value: true, access: 'read' } },
      methods: {
        RegisterStatusNotifierItem: {
          in: { service: 's' },
          handler: ({ service }: { service: string }) => {
            registered.push(service)
            return null
          },
        },
      },
    })
    // The object comes before the name, so whoever sees the name appear can call it at once.
    await bus.export('/StatusNotifierWatcher', watcher)
    await bus.ownName('org.kde.StatusNotifierWatcher')
    return { bus, registered }
  }

  test('a panel shows the icon and reports clicks on it and on its menu', async () => {
    const panel = await startPanel()
    const options = trayOptions()
    const tray = await createStatusNotifierTray(options)
    // The tray waits for the watcher's reply to its registration, so the name is already in the
    // list.
    const [service = ''] = panel.registered

    const icon = await panel.bus.proxy(service, '/StatusNotifierItem')
    expect(await icon.$props.$all()).toMatchObject({
      IconName: options.icon,
      Title: 'Korvane',
      ItemIsMenu: false,
    })
    await icon.Activate(0, 0)
    expect(options.onClick).toHaveBeenCalledOnce()

    const menu = await panel.bus.proxy(service, (await icon.$props.$all()).Menu as string)
    // The reply is the revision and the root, whose third part is the list of children.
    const [, [, , items]] = await menu.GetLayout(0, -1, [])
    expect(items).toEqual([
      [1, { label: '显示__窗口' }, []],
      [2, { type: 'separator' }, []],
      [3, { label: '退出' }, []],
    ])
    // The hover must not choose the item: together with the click that follows, quit may be called
    // just once.
    await menu.Event(3, 'hovered', '', 0)
    await menu.Event(3, 'clicked', '', 0)
    expect(options.quit).toHaveBeenCalledOnce()
    expect(options.show).not.toHaveBeenCalled()

    await tray.destroy()
    // The name belongs to the tray's connection and goes with it.
    expect(await panel.bus.nameHasOwner(service)).toBe(false)
  })

  test('the icon comes back when the panel is started again', async () => {
    const first = await startPanel()
    const tray = await createStatusNotifierTray(trayOptions())
    await first.bus.close()
    const second = await startPanel()
    // The tray's connection outlives the first panel, so the same bus name is expected. The new
    // registration follows a signal and leaves no promise to await, hence the polling.
    await vi.waitFor(() => expect(second.registered).toEqual(first.registered), { interval: 5 })
    await tray.destroy()
  })

  test.runIf(process.platform === 'linux')('without a panel there is no tray, and one log line', async () => {
    const log = vi.spyOn(console, 'warn').mockReturnValue()
    expect(await createTray(trayOptions())).toBeUndefined()
    // The first attempt finds a bus without a watcher, the second finds no bus at all; one line
    // for each makes two.
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${root}/none`)
    expect(await createTray(trayOptions())).toBeUndefined()
    expect(log).toHaveBeenCalledTimes(2)
  })
})

describe.skipIf(process.platform === 'win32')('held by a program', () => {
  /** Stands in for the tray program. */
  function trayProgram(script: string): string {
    const program = path.join(root, 'tray')
    writeFileSync(program, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
    return program
  }

  test('it is told the menu once ready, and its clicks reach the items', async () => {
    // The script stores the menu before it reports the click, so the file is complete once quit
    // was called. The closing cat keeps it running until destroy ends its input.
    const program = trayProgram(`
      echo '{"type":"ready"}'
      read -r menu
      printf '%s' "$menu" > '${root}/menu'
      echo '{"type":"clicked","__id":2}'
      cat`)
    const options = trayOptions()
    const tray = await createProgramTray(options, program)
    await vi.waitFor(() => expect(options.quit).toHaveBeenCalledOnce(), { interval: 5 })
    expect(options.show).not.toHaveBeenCalled()
    expect(JSON.parse(readFileSync(path.join(root, 'menu'), 'utf8'))).toMatchObject({
      tooltip: 'Korvane',
      items: [{ title: '显示_窗口' }, { title: '<SEPARATOR>' }, { title: '退出' }],
    })
    await tray.destroy()
  })

  test('one that ends at once is an error, not an endless wait', async () => {
    // The 3 is the exit code, which the error's message carries.
    await expect(createProgramTray(trayOptions(), trayProgram('exit 3'))).rejects.toThrow('3')
  })
})
