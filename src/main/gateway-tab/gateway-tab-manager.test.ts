/*
 * Runs the tab registry on a database, memory files and sessions in a temporary home, while the
 * events to the page, the running answer and the ending of a runtime are replaced. The tests get
 * their registry from start(); a second start() on the same home acts as a restart, since what was
 * stored is all that carries over. Rows are often written before start() to play the part of an
 * earlier run. Many tests compare the live tab, its row and the recorded events, because the three
 * have to agree.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getTabConfig, saveTabConfig, type TabConfig } from '#main/database/tab-config.ts'
import type { TabManagerHost } from '#main/gateway/contract.ts'
import { SessionManager } from '#main/session/session-manager.ts'
import { getMemoryFilePath, MEMORY_TEMPLATE } from '#main/tools/memory-tool/memory-files.ts'
import { PageEvents } from '#main/utils/page-events.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { skipWaits } from '#test/support/skip-waits.ts'
import { GatewayTabManager } from './gateway-tab-manager.ts'

const home = provideTemporaryHome()
let sessions: SessionManager
let destroySessionRuntime: ReturnType<typeof vi.fn<TabManagerHost['destroySessionRuntime']>>
let events: [name: string, data: unknown][]

beforeEach(() => {
  skipWaits()
  sessions = new SessionManager(path.join(home.folder, 'sessions'))
  destroySessionRuntime = vi.fn(async () => {})
  events = []
})

afterEach(() => {
  vi.restoreAllMocks()
})

/** A registry as the gateway makes it, on the database of the test's home folder. */
function start(): GatewayTabManager {
  const pageEvents = new PageEvents()
  // Records a copy of the payload, because a live object in it could change later and the event
  // would then show the later state. `push` returns the new length, so the comparison makes the
  // mock answer true.
  vi.spyOn(pageEvents, 'send').mockImplementation(
    (name, data) => events.push([name, structuredClone(data)]) > 0,
  )
  // `sessions` is looked up at each call, but `destroySessionRuntime` is taken over once. After
  // start() a test has to change the behaviour of that mock, not assign another one.
  const manager = new GatewayTabManager({
    pageEvents,
    getSessionManager: () => sessions,
    getRunningAnswer: () => undefined,
    destroySessionRuntime,
  })
  // The main tab comes first: its stored row then meets an open tab and is merged into it, without
  // a `tab:created` event.
  manager.createDefaultTab()
  manager.loadPersistentTabs()
  return manager
}

/**
 * A function, so that the store is fetched while a test runs and not when the module loads.
 */
const db = () => SystemConfigStore.getInstance().getDb()
const row = (tabId: string) => getTabConfig(db(), tabId)
const titles = (manager: GatewayTabManager) => manager.getAllTabs().map(({ title }) => title)

/**
 * Writes a row as an earlier run would have left it. It has to come before start(), which reads
 * the table once.
 */
function store(id: string, fields: Partial<TabConfig>): void {
  saveTabConfig(db(), createTabConfig(id, fields))
}

describe('at the start', () => {
  test('the main tab gets its row once and follows its name', async () => {
    const manager = start()
    expect(manager.getTab('default')).toMatchObject({
      title: 'Korvane',
      agentName: undefined,
      memoryFile: null,
    })
    expect(row('default')).toMatchObject({ title: 'Korvane', type: 'manual', agentName: null, sortOrder: 0 })
    expect(events).not.toContainEqual(['tab:created', expect.anything()])

    manager.updateTabIdentity('default', 'Wren', 'Wren')
    // The second registry knows nothing of the first, so the new name can only come from the row.
    expect(start().getTab('default')).toMatchObject({ title: 'Wren', agentName: 'Wren' })
  })

  test.each([
    // What older versions stored as title and name, and what becomes of it.
    [{ title: 'brenic', agentName: null }, 'Korvane', undefined],
    [{ title: 'brenic', agentName: 'brenic' }, 'Korvane', undefined],
    [{ title: 'Ann', agentName: null }, 'Ann', 'Ann'],
    [{ title: 'Ann', agentName: 'Wren' }, 'Wren', 'Wren'],
  ])('the main tab stored as %j', async (stored, title, agentName) => {
    store('default', stored)
    expect(start().getTab('default')).toMatchObject({ title, agentName })
    expect(row('default')?.title).toBe(title)
  })

  // A numbered default title follows the current default name. `Old name 4` counts as one because
  // `Old name` is saved below as the agent name, whereas `Other 4` has an unknown base and stays.
  // A stored agent name wins over the title, and the tab of a chat keeps its title.
  test.each([
    ['manual', 'brenic 4', null, 'Korvane 4'],
    ['manual', 'Old name 4', null, 'Korvane 4'],
    ['manual', 'Other 4', null, 'Other 4'],
    ['manual', 'Shown before', 'Wren', 'Wren'],
    ['connector', 'brenic 4', null, 'brenic 4'],
  ] as const)('a stored %s tab %j named %j becomes %j', async (type, title, agentName, expected) => {
    SystemConfigStore.getInstance().saveAgentName('Old name')
    store('tab-1', { type, title, agentName })
    expect(start().getTab('tab-1')?.title).toBe(expected)
    expect(row('tab-1')?.title).toBe(expected)
  })

  test('stored tabs come back without their histories, and a broken row holds up no other', async () => {
    store('chat', { type: 'connector', connectorId: 'feishu-1', conversationId: 'c 1', sortOrder: 1 })
    store('broken', { sortOrder: 2 })
    store('task', { type: 'task', sortOrder: 3, taskId: 'task-1' })
    store('passing', { isPersistent: false })
    // A blob in place of the text makes this one row unreadable and leaves its neighbours intact.
    db().exec("UPDATE agent_tabs SET title = x'00' WHERE id = 'broken'")
    vi.spyOn(console, 'error').mockReturnValue()
    // Set before start(), so that reads made during the start are seen as well.
    const read = vi.spyOn(SessionManager.prototype, 'loadUIMessages')

    const manager = start()
    expect(manager.getAllTabs().map(({ id, type }) => [id, type])).toEqual([
      ['default', undefined],
      ['chat', 'connector'],
      ['task', 'scheduled_task'],
    ])
    // The key of a chat joins connector id and conversation id with an underscore.
    expect(manager.findTabByConversationKey('feishu-1_c 1')?.id).toBe('chat')
    // The main tab is left out because its history is loaded right at the start.
    expect(read.mock.calls.filter(([tabId]) => tabId !== 'default')).toEqual([])
    // Two events for three open tabs: the main tab is opened without one.
    expect(events.filter(([name]) => name === 'tab:created')).toHaveLength(2)
  })
})

describe('a new tab', () => {
  test('is named, placed and stored by what it is for', async () => {
    const manager = start()
    const first = await manager.createTab()
    const named = await manager.createTab({ title: 'Writer' })
    const chat = { type: 'connector', connectorId: 'feishu-1' } as const
    await manager.createTab({ ...chat, conversationId: 'a' })
    await manager.createTab()
    await manager.createTab({ ...chat, conversationId: 'b' })
    await manager.createTab({ type: 'scheduled_task' })

    // Each created tab uses up a number, even one with a title of its own: after `Korvane 2` comes
    // `Writer`, so the next generated title is `Agent 4`. Normal tabs go to the front in steps of
    // 1000, chats stand at 1 behind the main tab, and the unstored tab of the task has no order
    // and comes last.
    expect(
      manager.getAllTabs().map(({ title, agentName, sortOrder }) => [title, agentName, sortOrder]),
    ).toEqual([
      ['Korvane 5', undefined, -3000],
      ['Writer', 'Writer', -2000],
      ['Korvane 2', undefined, -1000],
      ['Korvane', undefined, 0],
      ['Agent 4', undefined, 1],
      ['Agent 6', undefined, 1],
      ['Agent 7', undefined, undefined],
    ])
    expect(row(first.id)).toMatchObject({
      pendingAutoTitleDefault: 'Korvane 2',
      memoryFile: `memory-${first.id}.md`,
    })
    // A title that was given must not be replaced by an automatic one, so no default is noted for
    // it.
    expect(row(named.id)?.pendingAutoTitleDefault).toBeNull()
    expect(readFileSync(getMemoryFilePath(first.id), 'utf8')).toBe(MEMORY_TEMPLATE)
    // Seven are open, but the tab of the task has no row and does not come back.
    expect(start().getAllTabs()).toHaveLength(6)
  })

  test('has its working context stored before the page learns of it', async () => {
    const manager = start()
    const folder = path.join(home.folder, 'project')
    mkdirSync(folder)
    const context = { workPrompt: 'Be brief', workspaceDirs: [folder], boundFolder: folder, fullAccess: true }
    const tab = await manager.createTab(context)
    expect(row(tab.id)).toMatchObject(context)
    expect(events.at(-1)).toEqual([
      'tab:created',
      { tab: expect.objectContaining({ id: tab.id, ...context }) },
    ])

    const count = manager.getTabs().size
    // An empty path is refused like a missing folder. Just null, as in the last line of this test,
    // says that no folder is wanted.
    for (const boundFolder of ['', path.join(home.folder, 'none')]) {
      await expect(manager.createTab({ boundFolder })).rejects.toThrow('项目目录不存在、不是文件夹')
    }
    expect(manager.getTabs().size).toBe(count)
    expect((await manager.createTab({ boundFolder: null })).boundFolder).toBeNull()
  })

  test('is refused, and leaves nothing, when its row cannot be stored whole', async () => {
    const manager = start()
    // The trigger lets the row itself be written and aborts the later update of its folders. ABORT
    // undoes just its own statement, so without a transaction around both the row would stay
    // behind.
    db().exec(`
      CREATE TRIGGER full BEFORE UPDATE OF workspace_dirs ON agent_tabs BEGIN SELECT raise(ABORT, 'full'); END
    `)
    await expect(manager.createTab({ workspaceDirs: ['/w'] })).rejects.toThrow('full')
    expect(manager.getAllTabs().map(({ id }) => id)).toEqual(['default'])
    // The one row left is that of the main tab.
    expect(SystemConfigStore.getInstance().getAllPersistentTabs()).toHaveLength(1)
  })

  test('is refused once a thousand are open', async () => {
    const manager = start()
    // The main tab, 998 tabs of tasks and one unstored tab make 1000. Tabs of tasks need no row
    // and no memory file, which keeps the filling cheap.
    for (let count = 1; count < 999; count++) manager.getOrCreateTaskTab(`${count}`, 'Task')
    await manager.createTab({ isPersistent: false })
    await expect(manager.createTab()).rejects.toThrow('最多只能创建 1000 个窗口')
  })
})

test('a copy stands behind its source, with its settings, history and memory', async () => {
  const manager = start()
  const source = await manager.createTab({ title: 'Writer 2', workPrompt: 'Be brief' })
  await manager.createTab({ title: 'First' })
  SystemConfigStore.getInstance().updateTabFastMode(source.id, true)
  writeFileSync(getMemoryFilePath(source.id), 'likes tea')
  await sessions.saveUserMessage(source.id, 'Hello')

  events = []
  const copy = await manager.duplicateTab(source.id)
  // The old number goes before a new one is added. Two tabs were created so far, so counting
  // begins at 4 and gives `Writer 4`, not `Writer 2 4`.
  expect(titles(manager)).toEqual(['First', 'Writer 2', 'Writer 4', 'Korvane'])
  // The source stands at -1000, so the copy gets -999, and the main tab behind them moves from 0
  // to 1.
  expect(copy).toMatchObject({ agentName: 'Writer 4', workPrompt: 'Be brief', sortOrder: -999 })
  // Fast mode was switched on for the source and is not taken over.
  expect(row(copy.id)).toMatchObject({ workPrompt: 'Be brief', sortOrder: -999, fastMode: undefined })
  expect(row('default')?.sortOrder).toBe(1)
  expect(readFileSync(getMemoryFilePath(copy.id), 'utf8')).toBe('likes tea')
  expect(events.at(-1)).toMatchObject([
    'tab:history-loaded',
    { tabId: copy.id, messages: [{ content: 'Hello' }] },
  ])

  const copyOfMain = await manager.duplicateTab('default')
  // The row of the main tab names no memory file, so nothing is copied and the new tab keeps the
  // template it was created with.
  expect(readFileSync(getMemoryFilePath(copyOfMain.id), 'utf8')).toBe(MEMORY_TEMPLATE)
  await expect(manager.duplicateTab('none')).rejects.toThrow('源 Tab 不存在: none')
})

test('a cloned working context clears what the source has not', async () => {
  const manager = start()
  const target = await manager.createTab({ workPrompt: 'old', fullAccess: true })
  manager.copyCloneContextConfig('default', target.id)
  // What the source lacks arrives as null or false. A missing key would leave the old value in
  // place when the fields are assigned to the live tab.
  const context = { workPrompt: null, workspaceDirs: null, fullAccess: false, boundFolder: null }
  expect(target).toMatchObject(context)
  expect(events.at(-1)).toEqual(['tab:updated', { tabId: target.id, ...context }])
  expect(() => manager.copyCloneContextConfig('none', target.id)).toThrow('源 Tab 不存在: none')
  expect(() => manager.copyCloneContextConfig('default', 'none')).toThrow('目标 Tab 不存在: none')
})

test('an automatic title never replaces one that was given meanwhile', async () => {
  const manager = start()
  const [one, other] = [await manager.createTab(), await manager.createTab()]
  // The title is kept as a string before the renaming, as an automatic title would remember the
  // one it was asked to replace.
  const expected = { one: manager.getPendingAutoTitleDefault(one.id), other: other.title }
  expect(expected.one).toBe('Korvane 2')
  manager.updateTabTitle(other.id, 'Mine')
  expect(manager.applyAutoTabTitle(one.id, 'Korvane 2', 'Weather')).toBe(true)
  // The first call has used up the default: the title is now `Weather`, so a second answer for the
  // same default is refused.
  expect(manager.applyAutoTabTitle(one.id, 'Korvane 2', 'Again')).toBe(false)
  expect(manager.applyAutoTabTitle(other.id, expected.other, 'Weather')).toBe(false)
  expect([row(one.id)?.title, row(other.id)?.title]).toEqual(['Weather', 'Mine'])
  expect(manager.getPendingAutoTitleDefault(one.id)).toBeUndefined()

  const third = await manager.createTab()
  manager.applyAutoTabTitle(third.id, third.title, 'Weather')
  // `Weather` is taken by the first tab. Counting starts at 2 here, not at the number of created
  // tabs, so the result is `Weather 2`.
  expect([third.title, row(third.id)?.title]).toEqual(['Weather 2', 'Weather 2'])
})

describe('closing', () => {
  test('removes the tab with all that belonged to it', async () => {
    const manager = start()
    const tab = await manager.createTab()
    await sessions.saveUserMessage(tab.id, 'Hello')
    const memory = getMemoryFilePath(tab.id)
    expect(existsSync(memory)).toBe(true)
    const findTab = vi.fn(manager.getTab.bind(manager))
    // Taken before the spy replaces it, so that the history is really removed and the check of
    // `sessionExists` below means something.
    const { clearSession } = SessionManager.prototype
    vi.spyOn(SessionManager.prototype, 'clearSession').mockImplementation(function (
      this: SessionManager,
      id,
    ) {
      // Asks for the tab at the very moment its history goes.
      findTab(id)
      return clearSession.call(this, id)
    })
    await manager.closeTab(tab.id)
    // Nothing may begin on a tab whose history is being removed.
    expect(findTab).toHaveReturnedWith(undefined)

    expect(destroySessionRuntime).toHaveBeenCalledWith(tab.id)
    expect([manager.getTab(tab.id), row(tab.id)]).toEqual([undefined, null])
    expect(await sessions.sessionExists(tab.id)).toBe(false)
    expect(existsSync(memory)).toBe(false)
    expect(events.at(-1)).toEqual(['tab:updated', { tabId: tab.id, title: 'Korvane 2', deleted: true }])
    await expect(manager.closeTab(tab.id)).rejects.toThrow('窗口不存在')
    await expect(manager.closeTab('default')).rejects.toThrow('不能关闭默认窗口')
  })

  test('fails, and changes nothing, when the runtime cannot be ended', async () => {
    const manager = start()
    const tab = await manager.createTab()
    destroySessionRuntime.mockRejectedValue(new Error('busy'))
    await expect(manager.closeTab(tab.id)).rejects.toThrow('busy')
    // closeTab takes the tab out before it ends the runtime, so this shows that the tab was put
    // back and that its row had not been deleted yet.
    expect([manager.getTab(tab.id), row(tab.id)?.id]).toEqual([tab, tab.id])
  })
})

test('the tab of a scheduled task follows its name and is never stored', async () => {
  const manager = start()
  const tab = manager.getOrCreateTaskTab('1', 'Report')
  // The same object comes back under the new name, so whoever holds it sees the change.
  expect(manager.getOrCreateTaskTab('1', 'Daily report')).toBe(tab)
  expect(tab).toMatchObject({ id: 'task-tab-1', title: 'Daily report', isLocked: true })
  expect(row(tab.id)).toBeNull()
})

test('only the conversations of the latest tabs stay in memory', async () => {
  const manager = start()
  await manager.loadTabHistory('default', true)
  const tabs = []
  for (const name of ['a', 'b', 'c', 'd']) {
    const tab = manager.getOrCreateTaskTab(name, name)
    tabs.push(tab)
    await sessions.saveUserMessage(tab.id, name)
    await manager.loadTabHistory(tab.id, true)
  }
  // The tab loaded first has been emptied again. `messagesLoaded` is false there, which tells it
  // from a conversation without messages.
  expect(tabs.map(({ messages, messagesLoaded }) => [messages.length, messagesLoaded])).toEqual([
    [0, false],
    [1, true],
    [1, true],
    [1, true],
  ])
})

test('the page leaves its loading state even where the histories can not be read', async () => {
  const file = path.join(home.folder, 'file')
  writeFileSync(file, '')
  // Nothing can be read or created below a plain file, so access to these sessions fails. It has
  // to be in place before start(), which begins to load the main tab.
  sessions = new SessionManager(path.join(file, 'sessions'))
  const manager = start()
  const empty = ['tab:history-loaded', { tabId: 'default', messages: [], forceRefresh: false }]
  // The start does not wait for the history of the main tab, so its event comes some time later.
  await vi.waitFor(() => expect(events).toEqual([empty]))
  expect(await manager.loadTabHistory('default')).toEqual([])
  await manager.checkAndSendWelcomeMessage()
  // One event each from the start, from loadTabHistory and from the welcome message.
  expect(events).toEqual([empty, empty, empty])
})
