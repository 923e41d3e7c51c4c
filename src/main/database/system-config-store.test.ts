/*
 * Exercises the configuration store on real database files below a temporary home. The cases cover
 * upgrading an older file, starting twice, file modes, a killed process, a damaged file, competing
 * connections and a few rules of single stores. Older files come from an SQL fixture and have to
 * be in place before the first getInstance call of a test, since that call opens the file and runs
 * the upgrades. Competitors are a child process, a worker or a second connection, depending on
 * whether they must die, block or merely hold a lock.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { Worker } from 'node:worker_threads'
import { expect, test, vi } from 'vitest'
import { saveModelConfigProfile } from '#main/database/profiles/model-config.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { Database } from './database.ts'
import { SystemConfigStore } from './system-config-store.ts'
import { addSkillDir, addWorkspaceDir } from './workspace-settings.ts'

const home = provideTemporaryHome()
/**
 * A function, so that home.folder is read at the moment of each call and not once when the module
 * loads.
 */
const databaseFile = () => path.join(home.folder, '.korvane', 'system-config.db')

/**
 * Has to come first in a test: mkdirSync without the recursive option throws if the folder is
 * already there.
 */
function createOlderDatabase(): void {
  mkdirSync(path.dirname(databaseFile()))
  const db = new Database(databaseFile())
  db.exec(readFileSync(new URL('./fixtures/older-config.sql', import.meta.url), 'utf8'))
  db.close()
}

test('an older database is upgraded in place and keeps every row', () => {
  createOlderDatabase()
  const store = SystemConfigStore.getInstance()

  expect(store.getAppSetting('language')).toBe('en')
  expect(store.getWorkspaceSettings()).toMatchObject({
    workspaceDir: '/home/ann/work',
    workspaceDirs: ['/home/ann/work'],
  })
  expect(store.getNameConfig()).toEqual({ agentName: 'Korvane', userName: 'Ann', userNameCustomized: false })
  expect(store.getWebSearchToolConfig()).toEqual({ apiKey: 'key-search' })
  expect(store.getPairingRecordByCode('ABC123')).toMatchObject({ userId: 'ou_1', approved: true })
  expect(store.isAdminUser('feishu', 'ou_1')).toBe(false)

  // The id of a profile made from a tab ends in the time of the upgrade, hence the pattern: tab-1
  // gives legacy-tab-tab-1- followed by digits.
  expect(store.getModelConfigProfiles()).toMatchObject([
    {
      id: 'default',
      modelId: 'qwen3.6-35b-a3b',
      apiKey: 'key-model',
      isDefault: true,
      contextWindow: 256000,
    },
    { id: expect.stringMatching(/^legacy-tab-tab-1-\d+$/), modelId: 'glm-5.1', apiKey: 'key-tab' },
  ])
  expect(store.getImageToolConfigProfiles()).toMatchObject([
    {
      id: 'default-image-tool',
      provider: 'gemini',
      model: 'painter-1',
      apiKey: 'key-image',
      isDefault: true,
    },
  ])
  expect(store.getVideoToolConfigProfile()).toMatchObject({
    id: 'default-video-tool',
    provider: 'korvane-seedance',
    name: 'film-1',
    apiKey: 'key-video',
  })

  const tabs = store.getAllPersistentTabs()
  expect(tabs.map(({ id, type, connectorId }) => [id, type, connectorId])).toEqual([
    ['default', 'manual', undefined],
    ['tab-1', 'manual', undefined],
    ['tab-2', 'manual', undefined],
    ['tab-3', 'connector', 'smart-kf'],
  ])
  expect(store.getModelConfigProfile(tabs[1]?.selectedModelConfigId)?.modelId).toBe('glm-5.1')
  const query = 'SELECT model_config, (SELECT group_concat(file_path) FROM recent_files) AS files'
  // The override of tab-2 is JSON that breaks off, so parsing throws and the text must stay in its
  // row. group_concat would join several paths with commas, so a single path means that one recent
  // file is left.
  expect(store.getDb().prepare(`${query} FROM agent_tabs WHERE id = 'tab-2'`).get()).toEqual({
    model_config: '{"providerType":',
    files: '/home/ann/work/a.txt',
  })
})

test('a second start upgrades nothing', () => {
  createOlderDatabase()
  const log = vi.spyOn(console, 'log')
  // Picks out log lines with the words for migrating, refreshing and cleaning up. The closing line
  // of initTables has none of them, so a start without upgrades gives an empty list.
  const upgrades = () => log.mock.calls.flat().filter((line) => /迁移|刷新|清理/.test(String(line)))
  // Captures the schema and the rows, so a second start that rebuilt a table or touched a value
  // would show. Automatic indexes have a null sql, which the optional call allows for.
  const dump = () => {
    const db = SystemConfigStore.getInstance().getDb()
    const tables = db.prepare<{ name: string; sql: string }>('SELECT name, sql FROM sqlite_master').all()
    const rows = tables
      .filter(({ sql }) => sql?.startsWith('CREATE TABLE'))
      .map(({ name }) => db.prepare(`SELECT * FROM "${name}"`).all())
    return { tables, rows }
  }
  try {
    const first = dump()
    // Shows that the pattern does catch upgrade lines; otherwise the empty list after the second
    // start would prove nothing.
    expect(upgrades()).not.toEqual([])
    // Closes the store, so the next dump opens the file again and goes through initTables a second
    // time.
    SystemConfigStore.resetInstance()
    log.mockClear()
    expect(dump()).toEqual(first)
    expect(upgrades()).toEqual([])
  } finally {
    log.mockRestore()
  }
})

test.skipIf(process.platform === 'win32')('only the owner can reach the database', () => {
  createOlderDatabase()
  chmodSync(databaseFile(), 0o644)
  SystemConfigStore.getInstance().setAppSetting('language', 'en')
  // The write just before makes sure the -wal and -shm files exist beside the open database. The
  // mask drops the file type bits: 0o100600 becomes 0o600. The file was set to 0o644 above, so
  // opening has to tighten a file that already exists.
  const modes = ['', '-wal', '-shm'].map((suffix) => statSync(databaseFile() + suffix).mode & 0o777)
  expect(modes).toEqual([0o600, 0o600, 0o600])
  expect(statSync(path.dirname(databaseFile())).mode & 0o777).toBe(0o700)
})

test('what was saved survives a process that is killed right after', async () => {
  // Reports on stderr only after both saves have returned. The interval keeps the process alive
  // with its store open, so nothing is closed in an orderly way before the kill.
  const script = `
    import { SystemConfigStore } from '#main/database/system-config-store.ts'
    const store = SystemConfigStore.getInstance()
    store.setAppSetting('language', 'en')
    store.saveWebSearchToolConfig({ apiKey: 'key-search' })
    process.stderr.write('saved')
    setInterval(() => {}, 1000)
  `
  const child = spawn(process.execPath, ['--input-type=module', '--eval', script], {
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  const [answer] = await once(child.stderr, 'data')
  child.kill('SIGKILL')
  // Waits until the process is really gone, so its hold on the file cannot affect the store opened
  // next.
  await once(child, 'exit')

  expect(String(answer)).toBe('saved')
  const store = SystemConfigStore.getInstance()
  expect(store.getAppSetting('language')).toBe('en')
  expect(store.getWebSearchToolConfig()).toEqual({ apiKey: 'key-search' })
})

test('a file that cannot be opened is named, left alone and tried again on the next use', () => {
  mkdirSync(path.dirname(databaseFile()))
  // 21 characters repeated 100 times make 2100 bytes, more than the 100-byte header of an SQLite
  // file, so the content is rejected and not taken for a new database.
  const damaged = 'This is no database. '.repeat(100)
  writeFileSync(databaseFile(), damaged)
  expect(() => SystemConfigStore.getInstance()).toThrow(
    `无法打开数据库 ${databaseFile()}: file is not a database。请恢复备份`,
  )
  expect(readFileSync(databaseFile(), 'utf8')).toBe(damaged)

  // SQLite accepts an empty file as a new database. That this call succeeds shows the failed
  // attempt left no store behind in the process.
  writeFileSync(databaseFile(), '')
  expect(SystemConfigStore.getInstance().getAppSetting('language')).toBeNull()
})

test('a first start waits for another one that is making the tables', async () => {
  mkdirSync(path.dirname(databaseFile()))
  // Holds an exclusive lock for 300 ms with one table already made. It needs a thread of its own:
  // getInstance blocks this one while it waits, so a timer here could not fire to commit.
  const script = `
    const { workerData, parentPort } = require('node:worker_threads')
    const db = new (require('node:sqlite').DatabaseSync)(workerData)
    db.exec('BEGIN EXCLUSIVE; CREATE TABLE tool_disabled (tool_name TEXT PRIMARY KEY)')
    parentPort.postMessage('begun')
    setTimeout(() => db.exec('COMMIT'), 300)
  `
  const other = new Worker(script, { eval: true, workerData: databaseFile() })
  await once(other, 'message')
  expect(SystemConfigStore.getInstance().getDisabledTools()).toEqual([])
  await once(other, 'exit')
})

test('a write that another process holds up fails and changes nothing', () => {
  const store = SystemConfigStore.getInstance()
  store.setAppSetting('language', 'en')
  // Takes the write lock and keeps it. Closing the connection later ends the open transaction and
  // frees the lock.
  const other = new Database(databaseFile()).exec('BEGIN IMMEDIATE')
  expect(() => store.setAppSetting('language', 'zh')).toThrow('database is locked')
  other.close()
  expect(store.getAppSetting('language')).toBe('en')
})

const model = { providerType: 'custom', providerId: 'own', providerName: 'Own', baseUrl: '', apiKey: '' }

// Each case gives a label, a function that adds an entry through a given connection, and a reader
// for the result. slice(1) drops the entry that a folder list already begins with.
test.each<[string, (db: Database, entry: string) => unknown, () => string[] | undefined]>([
  [
    'models',
    (db, modelId) => saveModelConfigProfile(db, { ...model, modelId }),
    () =>
      SystemConfigStore.getInstance()
        .getModelConfigProfiles()
        .map(({ modelId }) => modelId),
  ],
  [
    'workspace folders',
    addWorkspaceDir,
    () => SystemConfigStore.getInstance().getWorkspaceSettings().workspaceDirs.slice(1),
  ],
  [
    'skill folders',
    addSkillDir,
    () => SystemConfigStore.getInstance().getWorkspaceSettings().skillDirs.slice(1),
  ],
])('two processes that add to the list of %s lose nothing', (_list, add, read) => {
  const db = SystemConfigStore.getInstance().getDb()
  const other = new Database(databaseFile())
  try {
    // Bound before the spy replaces it, so the mock can call the real method without calling
    // itself.
    const prepare = db.prepare.bind(db)
    const refused = vi.fn()
    const spy = vi.spyOn(db, 'prepare').mockImplementation((sql) => {
      // By now the list has been read.
      if (sql.startsWith('INSERT')) {
        // The second connection must be refused here. If it could write between the read and the
        // write of the first, the list saved for /a would overwrite /b.
        expect(() => add(other, '/b')).toThrow('database is locked')
        refused()
      }
      return prepare(sql)
    })
    add(db, '/a')
    spy.mockRestore()
    // Without an INSERT the check inside the mock would not run at all, so this makes sure that it
    // did.
    expect(refused).toHaveBeenCalled()
    add(other, '/c')
  } finally {
    other.close()
  }
  expect(read()).toEqual(['/a', '/c'])
})

test('a stored provider routing wins over the built-in one, even when it is empty', () => {
  const store = SystemConfigStore.getInstance()
  const builtIn = { providerOrder: 'deepinfra,friendli,siliconflow,z-ai', allowFallbacks: false }
  expect(store.getModelProviderRouting('glm-5.1')).toBeNull()
  expect(store.getDefaultModelProviderRouting('glm-5.1')).toEqual(builtIn)
  // The built-in table is looked up by exact case.
  expect(store.getDefaultModelProviderRouting('GLM-5.1')).toBeNull()
  store.saveModelProviderRouting('glm-5.1', '', true)
  expect(store.getModelProviderRouting('glm-5.1')).toEqual({ providerOrder: '', allowFallbacks: true })
})

test('a tool is switched off once and an outside program has one record', () => {
  const store = SystemConfigStore.getInstance()
  // Switching off twice must leave one entry, and switching on a tool that was not off must do no
  // harm.
  for (const disabled of [true, true]) store.setToolDisabled('bash', disabled)
  store.setToolDisabled('read', false)
  expect(store.getDisabledTools()).toEqual(['bash'])

  const check = { name: 'python', isInstalled: true, version: '', path: null, lastChecked: 1, error: null }
  store.saveEnvironmentConfig({ ...check, id: 'first' })
  store.saveEnvironmentConfig({ ...check, id: 'second' })
  // Records are unique by name, so the second save replaces the first although its id differs, and
  // an empty version is read back as null.
  expect(store.getAllEnvironmentConfigs()).toEqual([{ ...check, id: 'second', version: null }])
})
