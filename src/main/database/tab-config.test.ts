/*
 * Checks the stored tab settings against a database that is created before each test and closed
 * after it. Most steps write through the save and update functions and read back through
 * `getTabConfig`, so both directions of the row mapping are covered at once. Raw SQL is used to
 * read the table's columns and to plant values that the write functions would not produce, such as
 * broken JSON.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createConfigDatabase, createTabConfig } from '#test/support/config-store.ts'
import type { Database } from './database.ts'
import {
  applyAutoTabTitle,
  copyTabContextConfig,
  deleteNonPersistentTabs,
  getAllPersistentTabs,
  getTabConfig,
  saveTabConfig,
  updateTabApiCreated,
  updateTabBoundFolder,
  updateTabFastMode,
  updateTabFullAccess,
  updateTabIdentity,
  updateTabLastActive,
  updateTabMemoryFile,
  updateTabReplyMode,
  updateTabSelectedModelConfigId,
  updateTabSkillWhitelist,
  updateTabSortOrder,
  updateTabTitle,
  updateTabWorkPrompt,
  updateTabWorkspaceDirs,
} from './tab-config.ts'

let db: Database

beforeEach(() => {
  db = createConfigDatabase()
})

afterEach(() => db.close())

test('a new table has its columns in the order of the format', () => {
  const columns = db.prepare<{ name: string }>("SELECT name FROM pragma_table_info('agent_tabs')").all()
  expect(columns.map(({ name }) => name).join(' ')).toBe(
    'id title type memory_file agent_name is_persistent created_at last_active_at task_id connector_id ' +
      'conversation_id model_config selected_model_config_id selected_image_tool_config_id ' +
      'selected_video_tool_config_id full_access api_created pending_auto_title_default work_prompt ' +
      'skill_whitelist workspace_dirs reply_mode image_tool_config sort_order bound_folder fast_mode',
  )
})

test('persistent tabs come back in list order', () => {
  for (const id of ['a', 'b', 'c']) saveTabConfig(db, createTabConfig(id))
  saveTabConfig(db, createTabConfig('passing', { isPersistent: false }))
  // Only `a` gets a higher sort order, which puts it last. The other two are then told apart by
  // their last activity, and the 5 given to `c` puts it before `b`.
  updateTabSortOrder(db, [{ id: 'a', sortOrder: 1 }])
  updateTabLastActive(db, 'c', 5)
  expect(getAllPersistentTabs(db).map(({ id }) => id)).toEqual(['c', 'b', 'a'])
  // The list above already left `passing` out, so only a lookup by id can show that its row is
  // really gone.
  deleteNonPersistentTabs(db)
  expect(getTabConfig(db, 'passing')).toBeNull()
})

test('each setting reads back as it was written, and as absent once it was emptied', () => {
  saveTabConfig(db, createTabConfig('a'))
  saveTabConfig(db, createTabConfig('other'))
  // Taken before any update and compared at the end: an update whose condition did not limit it to
  // one tab would change this one too.
  const other = getTabConfig(db, 'other')
  const names = { title: 'Writer', agentName: 'Wren', memoryFile: 'memory-a.md' }
  const rights = { fullAccess: true, apiCreated: true, fastMode: true, replyMode: 'direct' } as const
  const texts = { selectedModelConfigId: 'glm', workPrompt: 'Be brief', boundFolder: '/w/project' }
  const lists = { skillWhitelist: ['pdf'], workspaceDirs: ['/w'] }

  updateTabIdentity(db, 'a', names.title, names.agentName)
  updateTabMemoryFile(db, 'a', names.memoryFile)
  updateTabFullAccess(db, 'a', true)
  updateTabApiCreated(db, 'a', true)
  updateTabFastMode(db, 'a', true)
  updateTabReplyMode(db, 'a', 'direct')
  updateTabSelectedModelConfigId(db, 'a', texts.selectedModelConfigId)
  updateTabWorkPrompt(db, 'a', texts.workPrompt)
  updateTabBoundFolder(db, 'a', texts.boundFolder)
  updateTabSkillWhitelist(db, 'a', lists.skillWhitelist)
  updateTabWorkspaceDirs(db, 'a', lists.workspaceDirs)
  expect(getTabConfig(db, 'a')).toMatchObject({ ...names, ...rights, ...texts, ...lists })

  // These three store the null itself, and the mapping turns it into an absent field.
  for (const clear of [updateTabSelectedModelConfigId, updateTabWorkPrompt, updateTabBoundFolder])
    clear(db, 'a', null)
  // An empty list is written as NULL, so it reads back as undefined and not as `[]`.
  for (const clear of [updateTabSkillWhitelist, updateTabWorkspaceDirs]) clear(db, 'a', [])
  // False is stored as 0 and still reads back as undefined, because `fastMode` is either true or
  // absent.
  updateTabFastMode(db, 'a', false)
  // Gives each cleared field the expected value undefined, so the field names need not be listed a
  // second time.
  const cleared = Object.keys({ ...texts, ...lists, fastMode: true }).map((field) => [field, undefined])
  expect(getTabConfig(db, 'a')).toMatchObject(Object.fromEntries(cleared))
  expect(getTabConfig(db, 'other')).toEqual(other)
})

test('a whole-row save over an existing row keeps only rights, origin and a pending title', () => {
  saveTabConfig(
    db,
    createTabConfig('a', { fullAccess: true, apiCreated: true, pendingAutoTitleDefault: 'a' }),
  )
  // None of these four settings is written by `saveTabConfig`, so they show what the second save
  // does to columns it does not name.
  updateTabWorkPrompt(db, 'a', 'Be brief')
  updateTabFastMode(db, 'a', true)
  updateTabReplyMode(db, 'a', 'direct')
  updateTabSkillWhitelist(db, 'a', ['pdf'])

  const kept = { fullAccess: true, apiCreated: true, pendingAutoTitleDefault: 'a' }
  const reset = { workPrompt: undefined, fastMode: undefined, replyMode: 'agent', skillWhitelist: undefined }
  // This save names no rights, so the stored ones are carried over. The pending title survives
  // because it still equals the new title, `a`.
  saveTabConfig(db, createTabConfig('a'))
  expect(getTabConfig(db, 'a')).toMatchObject({ ...kept, ...reset })
  // The pending title `a` no longer matches the title `other`, so the save drops it.
  saveTabConfig(db, createTabConfig('a', { title: 'other' }))
  expect(getTabConfig(db, 'a')?.pendingAutoTitleDefault).toBeNull()
})

test('an automatic title never replaces one that the user gave', () => {
  const pending = { title: 'New', pendingAutoTitleDefault: 'New' }
  saveTabConfig(db, createTabConfig('a', pending))
  saveTabConfig(db, createTabConfig('b', pending))
  // Writes the very text that is already there. It still counts as a title given by the user,
  // since the update clears the pending title.
  updateTabTitle(db, 'b', 'New')
  // The first call matches and clears the pending title, so the second finds nothing to replace.
  // `b` still reads `New`, but its pending title is gone and the call is refused.
  expect(['a', 'a', 'b'].map((id) => applyAutoTabTitle(db, id, 'New', 'Weather'))).toEqual([
    true,
    false,
    false,
  ])
  expect([getTabConfig(db, 'a')?.title, getTabConfig(db, 'b')?.title]).toEqual(['Weather', 'New'])
})

test('a copied context replaces that of the target, also where it is empty', () => {
  for (const id of ['source', 'target']) saveTabConfig(db, createTabConfig(id))
  // The source has no work prompt, so this old text must be replaced by an empty value and not be
  // left standing.
  updateTabWorkPrompt(db, 'target', 'old')
  updateTabWorkspaceDirs(db, 'source', ['/w'])
  updateTabBoundFolder(db, 'source', '/w/project')
  updateTabFullAccess(db, 'source', true)
  const context = { workspaceDirs: ['/w'], fullAccess: true, boundFolder: '/w/project' }
  expect(copyTabContextConfig(db, 'source', 'target')).toEqual({ ...context, workPrompt: null })
  // The title is not among the copied columns, so the target keeps its own.
  expect(getTabConfig(db, 'target')).toMatchObject({ ...context, title: 'target', workPrompt: undefined })

  // Text that does not parse and a reply mode that is not known must both read as absent; neither
  // may make the read throw.
  db.exec("UPDATE agent_tabs SET workspace_dirs = '[broken', reply_mode = 'other' WHERE id = 'source'")
  expect(copyTabContextConfig(db, 'source', 'target').workspaceDirs).toBeNull()
  expect(getTabConfig(db, 'source')).toMatchObject({ workspaceDirs: undefined, replyMode: undefined })
  // Valid JSON of the wrong shape: 1 and null are dropped from the list and `/w` stays, while an
  // object in place of a list counts as no list.
  db.exec(
    "UPDATE agent_tabs SET workspace_dirs = '[1, null, \"/w\"]', skill_whitelist = '{}' WHERE id = 'source'",
  )
  expect(getTabConfig(db, 'source')).toMatchObject({ workspaceDirs: ['/w'], skillWhitelist: undefined })
  // A missing source is noticed when it is read, a missing target when the update changes no row.
  expect(() => copyTabContextConfig(db, 'none', 'target')).toThrow('源 Tab 配置不存在: none')
  expect(() => copyTabContextConfig(db, 'source', 'none')).toThrow('目标 Tab 配置不存在: none')
})
