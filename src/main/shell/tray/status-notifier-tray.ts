/*
 * Puts a tray icon on the desktop by exporting two objects, the icon and its menu, and telling the
 * watcher the connection's bus name. After that the panel takes the lead: it reads the properties
 * and calls the methods, and those calls end in the callbacks of the options. Everything hangs on
 * one bus connection, so closing it is what takes the icon away. Both objects are exported before
 * the registration, since a panel may read them as soon as it learns the name.
 */
import { defineInterface, type MessageBus, Variant } from 'dbus-native'
import type { ShellTray, TrayMenuItem, TrayOptions } from '#main/shell/desktop-shell.ts'
import { openSessionBus } from '#main/shell/session-bus.ts'

const WATCHER = 'org.kde.StatusNotifierWatcher'
const WATCHER_PATH = '/StatusNotifierWatcher'
const ITEM_PATH = '/StatusNotifierItem'
const MENU_PATH = '/StatusNotifierItem/Menu'

/** A tray icon as Linux desktops have it: an object on the session bus that the panel reads and calls. */
export async function createStatusNotifierTray(options: TrayOptions): Promise<ShellTray> {
  const bus = await openSessionBus()
  try {
    await requirePanel(bus)
    await bus.export(ITEM_PATH, itemInterface(options))
    await bus.export(MENU_PATH, menuInterface(options.menu))
    await register(bus)
    await registerAgainWithNewPanels(bus)
    return { destroy: () => bus.close() }
  } catch (error) {
    // Nobody else holds the connection yet, so a failed start has to close it here before the
    // error goes on to the caller.
    await bus.close()
    throw error
  }
}

async function requirePanel(bus: MessageBus): Promise<void> {
  // A watcher may run while no panel draws icons, so its presence alone isn't enough.
  const panelRuns = await bus.invoke<boolean>({
    destination: WATCHER,
    path: WATCHER_PATH,
    interface: 'org.freedesktop.DBus.Properties',
    member: 'Get',
    signature: 'ss',
    body: [WATCHER, 'IsStatusNotifierHostRegistered'],
  })
  if (!panelRuns) throw new Error('没有显示托盘图标的面板')
}

async function register(bus: MessageBus): Promise<void> {
  // The name is all that is sent; panels find the object behind it at ITEM_PATH by convention.
  await bus.invoke({
    destination: WATCHER,
    path: WATCHER_PATH,
    interface: WATCHER,
    member: 'RegisterStatusNotifierItem',
    signature: 's',
    body: [bus.name],
  })
}

/** A panel that was restarted knows none of its former icons. */
async function registerAgainWithNewPanels(bus: MessageBus): Promise<void> {
  const service = 'org.freedesktop.DBus'
  const path = '/org/freedesktop/DBus'
  bus.signals.on(bus.mangle(path, service, 'NameOwnerChanged'), ([name, , owner]: string[]) => {
    // The third value is the new owner, empty when the watcher goes away, so its return leads to a
    // registration and its end doesn't.
    if (name === WATCHER && owner) register(bus).catch(() => {})
  })
  // The listener is in place before the bus is asked for the signal, so no change falls between
  // the two. With arg0 the bus reports this one name instead of all that come and go.
  await bus.watch(`type='signal',sender='${service}',member='NameOwnerChanged',arg0='${WATCHER}'`)
}

function itemInterface({ icon, tooltip, onClick }: TrayOptions) {
  // Nothing here announces a change, so the values hold for the life of the tray.
  const constant = (type: string, value: unknown) => ({ type, value, access: 'read' as const })
  return defineInterface({
    name: 'org.kde.StatusNotifierItem',
    properties: {
      Category: constant('s', 'ApplicationStatus'),
      Id: constant('s', 'korvane'),
      Title: constant('s', tooltip),
      Status: constant('s', 'Active'),
      IconName: constant('s', icon),
      ToolTip: constant('(sa(iiay)ss)', ['', [], tooltip, '']),
      ItemIsMenu: constant('b', !onClick),
      Menu: constant('o', MENU_PATH),
    },
    methods: {
      Activate: {
        in: { x: 'i', y: 'i' },
        // The place of the click isn't needed. Without an onClick, ItemIsMenu is true and tells
        // the panel to open the menu instead.
        handler: () => {
          onClick?.()
          return null
        },
      },
    },
  })
}

/** The menu's root has the id 0, its items have their place, counted from 1. */
function menuInterface(menu: TrayMenuItem[]) {
  const properties = (id: number) => {
    // Id 2 is menu[1]; the root's id 0 looks up menu[-1], finds nothing and so gets the properties
    // of a submenu.
    const item = menu[id - 1]
    if (!item) return { 'children-display': 'submenu' }
    if (item === 'separator') return { type: 'separator' }
    // A single underscore marks the letter that chooses the item.
    return { label: item.label.replaceAll('_', '__') }
  }
  const click = (id: number, event: string) => {
    const item = menu[id - 1]
    // Panels report hovering and opening too, and may name the root or a separator; none of these
    // chooses an item.
    if (event === 'clicked' && item && item !== 'separator') item.onClick()
  }
  return defineInterface({
    name: 'com.canonical.dbusmenu',
    properties: { Version: { type: 'u', value: 3, access: 'read' } },
    methods: {
      GetLayout: {
        in: { parent: 'i', depth: 'i', names: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        handler: ({ parent }: { parent: number }) => {
          // The items have no children of their own, so a parent other than 0 gets an empty list.
          // The asked depth and property names are ignored, and the full layout is sent.
          const items = parent === 0 ? menu.map((_, index) => [index + 1, properties(index + 1), []]) : []
          const children = items.map((item) => new Variant('(ia{sv}av)', item))
          // The menu is never altered after its export, so the revision can stay at 1.
          return { revision: 1, layout: [parent, properties(parent), children] }
        },
      },
      GetGroupProperties: {
        in: { ids: 'ai', names: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler: ({ ids }: { ids: number[] }) => ids.map((id) => [id, properties(id)]),
      },
      Event: {
        in: { id: 'i', event: 's', data: 'v', time: 'u' },
        handler: ({ id, event }: { id: number; event: string }) => {
          click(id, event)
          return null
        },
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { unknown: 'ai' },
        handler: ({ events }: { events: [number, string][] }) => {
          // An event has four parts, id, name, data and time, of which the first two matter.
          for (const [id, event] of events) click(id, event)
          return []
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { changed: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { changed: 'ai', unknown: 'ai' },
        handler: () => ({ changed: [], unknown: [] }),
      },
    },
  })
}
