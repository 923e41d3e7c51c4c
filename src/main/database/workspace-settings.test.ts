/*
 * Checks the workspace settings against a real config database and a temporary home folder, so
 * that stored rows, environment variables and created folders all take part. The cases cover how
 * missing or damaged rows fall back to defaults, how a container overrides storage, and which
 * changes to the lists are refused. Most of them write through one function and read back through
 * `getWorkspaceSettings`.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createConfigDatabase, failReadsOf, provideTemporaryHome } from '#test/support/config-store.ts'
import type { Database } from './database.ts'
import { setKeyValue } from './key-value.ts'
import {
  addSkillDir,
  addWorkspaceDir,
  getWorkspaceSettings,
  removeSkillDir,
  removeWorkspaceDir,
  saveWorkspaceDirs,
  saveWorkspaceSettings,
  setDefaultSkillDir,
} from './workspace-settings.ts'

const home = provideTemporaryHome()
let db: Database

beforeEach(() => {
  // A blank value counts as unset on the desktop, so a variable from the real environment can't
  // turn the folder into a managed one.
  vi.stubEnv('KNOWLEDGE_BASE_DIR', ' ')
  db = createConfigDatabase()
})

afterEach(() => db.close())

describe('reading', () => {
  test('fills in the defaults of the desktop, whatever is stored badly', () => {
    const defaults = getWorkspaceSettings(db)
    expect(defaults).toMatchObject({ workspaceDir: home.folder, workspaceDirs: [home.folder] })
    expect(defaults.knowledgeBaseDirManaged).toBe(false)
    // `{}` and `[1]` are valid JSON but not lists of strings, so they must be dropped just like
    // text that can't be parsed.
    for (const bad of ['{broken', '{}', '[1]', '']) {
      setKeyValue(db, 'workspace_settings', 'skillDirs', bad)
      setKeyValue(db, 'workspace_settings', 'workspaceDirs', bad)
      expect(getWorkspaceSettings(db)).toEqual(defaults)
    }
  })

  test('takes the main folder from its own row only when the list has none', () => {
    setKeyValue(db, 'workspace_settings', 'workspaceDir', '/one')
    expect(getWorkspaceSettings(db).workspaceDirs).toEqual(['/one'])
    // Saving an empty list leaves the `workspaceDir` row alone, so `/one` is still the main folder
    // although the list stays empty.
    saveWorkspaceDirs(db, [])
    expect(getWorkspaceSettings(db)).toMatchObject({ workspaceDir: '/one', workspaceDirs: [] })
    saveWorkspaceDirs(db, ['/two', '/three'])
    expect(getWorkspaceSettings(db)).toMatchObject({
      workspaceDir: '/two',
      workspaceDirs: ['/two', '/three'],
    })
  })

  test('ignores stored folders in a container', () => {
    saveWorkspaceDirs(db, ['/one'])
    vi.stubEnv('KORVANE_DOCKER', 'true')
    vi.stubEnv('WORKSPACE_DIR', '/srv/ws')
    vi.stubEnv('SKILLS_DIR', '/data/my-skills')
    vi.stubEnv('KNOWLEDGE_BASE_DIR', '/srv/kb')
    // `/srv/ws` and `/srv/kb` give way to the defaults under `/data`, while `/data/my-skills` is
    // accepted. The knowledge base counts as managed even though its value wasn't used.
    expect(getWorkspaceSettings(db)).toMatchObject({
      workspaceDirs: ['/data/workspace'],
      skillDirs: ['/data/my-skills'],
      defaultSkillDir: '/data/my-skills',
      knowledgeBaseDir: '/data/knowledge-base',
      knowledgeBaseDirManaged: true,
    })
  })
})

describe('the knowledge-base folder', () => {
  test('is created when it is saved, and must be absolute', () => {
    const settings = { ...getWorkspaceSettings(db), scriptDir: '~/scripts' }
    const folder = path.join(home.folder, 'notes', 'base')
    saveWorkspaceSettings(db, { ...settings, knowledgeBaseDir: '~/notes/./base' })
    expect(existsSync(folder)).toBe(true)
    // Only the knowledge-base folder is expanded and normalized; `scriptDir` comes back with its
    // tilde.
    expect(getWorkspaceSettings(db)).toMatchObject({ knowledgeBaseDir: folder, scriptDir: '~/scripts' })

    const relative = { ...settings, knowledgeBaseDir: 'notes', scriptDir: '/other' }
    expect(() => saveWorkspaceSettings(db, relative)).toThrow('知识库目录必须是绝对路径')
    // `/other` was written before the refusal and stays: the save isn't undone as a whole.
    expect(getWorkspaceSettings(db)).toMatchObject({ knowledgeBaseDir: folder, scriptDir: '/other' })
  })

  test('belongs to the environment when that names one', () => {
    vi.stubEnv('KNOWLEDGE_BASE_DIR', ' ~/kb ')
    // A relative folder would throw if it were checked, so this also shows that the save skips it.
    saveWorkspaceSettings(db, { ...getWorkspaceSettings(db), knowledgeBaseDir: 'ignored' })
    expect(getWorkspaceSettings(db)).toMatchObject({
      knowledgeBaseDir: path.join(home.folder, 'kb'),
      knowledgeBaseDirManaged: true,
    })
  })
})

describe('changing a list', () => {
  test('keeps the default skill folder and one workspace folder', () => {
    const [first = ''] = getWorkspaceSettings(db).skillDirs
    addSkillDir(db, '/skills')
    expect(() => addSkillDir(db, '/skills')).toThrow('Skill 目录已存在: /skills')
    expect(() => removeSkillDir(db, first)).toThrow('不能删除默认 Skill 目录')
    expect(() => setDefaultSkillDir(db, '/none')).toThrow('Skill 目录不在列表中: /none')
    setDefaultSkillDir(db, '/skills')
    // The first folder can go now because `/skills` has become the default.
    expect(removeSkillDir(db, first)).toEqual(getWorkspaceSettings(db))
    expect(getWorkspaceSettings(db).skillDirs).toEqual(['/skills'])

    // With a single folder the count is checked before the name, hence this message for a folder
    // that isn't listed either.
    expect(() => removeWorkspaceDir(db, '/none')).toThrow('至少需要保留一个工作目录')
    addWorkspaceDir(db, '/work')
    expect(() => removeWorkspaceDir(db, '/none')).toThrow('工作目录不存在: /none')
    expect(removeWorkspaceDir(db, home.folder)).toEqual(getWorkspaceSettings(db))
    expect(getWorkspaceSettings(db).workspaceDir).toBe('/work')
  })

  test('never starts from the defaults because a read failed', () => {
    saveWorkspaceDirs(db, ['/one', '/two'])
    const failure = failReadsOf(db, 'workspace_settings')
    // Plain reading hides the failure behind the defaults, while a change must pass it on and
    // write nothing.
    expect(getWorkspaceSettings(db).workspaceDirs).toEqual([home.folder])
    expect(() => addWorkspaceDir(db, '/three')).toThrow('disk I/O error')
    failure.mockRestore()
    expect(getWorkspaceSettings(db).workspaceDirs).toEqual(['/one', '/two'])
  })
})
